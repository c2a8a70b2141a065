/**
 * The rules of organizations: kept and checked here, not carried out. The administrators of an organization look after
 * all of its rules.
 * Whoever administers one of the lists on which a rule works sees it; to change it they must administer all of them.
 */
import { uniq } from 'es-toolkit'
import type { Automation, AutomationAction, AutomationTrigger } from '#contract/automations'
import type { IdentifiersFor } from '#contract/define'
import { neededRights } from '#contract/rights'
import {
  type AutomationSteps,
  findFaultInSteps,
  getListIdFromStep,
  getListIdsOfSteps,
  getNamedListIds,
} from '#shared/automations/steps'
import type { AutomationActionType } from '#shared/constants/data-model/expressions'
import { TavrikError } from '#shared/errors/errors'
import type { Permission } from '#shared/people/roles'
import type { ResourceChange } from '../action'
import { table } from '../core/table'
import { findOrganizationIdsOf } from '../organizations/records'
import { requireRoom } from '../organizations/room'
import { actingFor, findLentRights, keepLent, type LeftRunning, readLent } from '../rights/lent'
import {
  findOrganizationId,
  findRight,
  findSeenPlaces,
  findUserIds,
  listTarget,
  organizationTarget,
  permits,
  type ReadContext,
  requireRight,
  type WriteContext,
} from '../rights/rights'
import type { Database } from '../runtime'

type AutomationIdentifiers = IdentifiersFor<'AUTOMATION'>
type Rule = AutomationSteps & Pick<Automation, 'organizationId'>

export const automations = table<Automation>('automations', {
  objects: ['trigger', 'actions'],
  truths: ['active', 'isTornApart'],
})

/** In characters of JSON. */
const maxStepsLength = 200_000

const permissions = {
  see: ['getOrganizationAutomations', 'getListAutomations'],
  seeHistory: ['getOrganizationAutomationActivities', 'getListAutomationActivities'],
} as const

const mayInOrganization = (from: ReadContext, organizationId: number, permission: Permission): boolean =>
  permits(findRight(from, organizationTarget(organizationId)), permission)
const mayInList = (from: ReadContext, listId: number, permission: Permission) =>
  permits(findRight(from, listTarget(listId), { evenIfArchived: true }), permission)

/** The administrators of an organization look after the rules of all its lists. */
export const mayWatchAll = (from: ReadContext, organizationId: number): boolean =>
  mayInOrganization(from, organizationId, 'updateOrganizationAutomations')
/** What sets a rule off says what happens in its list: no longer to those who have left it. */
export const mayWatch = (from: ReadContext, organizationId: number, listId: number): boolean =>
  mayWatchAll(from, organizationId) || mayInList(from, listId, 'getListEntries')

/** Without those that were deleted since, or have left the organization. */
const listIdsOf = (database: Database, rule: Rule) =>
  getListIdsOfSteps(rule).filter(id => findOrganizationId(database, listTarget(id)) === rule.organizationId)

export function may(from: ReadContext, rule: Rule, what: keyof typeof permissions): boolean {
  const [inOrganization, inList] = permissions[what]
  return (
    mayInOrganization(from, rule.organizationId, inOrganization) ||
    listIdsOf(from.database, rule).some(id => mayInList(from, id, inList))
  )
}

/** Who could go on with a rule whose author may no longer do what it does. */
export const findKeeperIds = (database: Database, listId: number): number[] =>
  findUserIds(database, listTarget(listId), 'updateListAutomations')

export const findViewerIds = (database: Database, rule: Rule): number[] =>
  uniq([
    ...findUserIds(database, organizationTarget(rule.organizationId), permissions.see[0]),
    ...listIdsOf(database, rule).flatMap(id => findUserIds(database, listTarget(id), permissions.see[1])),
  ])

const neededBy: Readonly<Record<AutomationActionType, Permission>> = {
  'create-entry-action': neededRights.CREATE_LIST_ENTRY,
  'update-entry-action': neededRights.UPDATE_LIST_ENTRY,
  'deprecate-entry-action': neededRights.DEPRECATE_LIST_ENTRY,
  'create-entry-comment-action': neededRights.CREATE_LIST_ENTRY_COMMENT,
}

/** Whether whoever saved its steps can still carry them out. Lists that are gone are another matter. */
export function hasRights(database: Database, rule: Automation): boolean {
  const { organizationId, trigger, actions } = rule
  const caller = actingFor(database, rule.stepsBy, 'automationId', rule.id)
  const from = { database, caller }
  const present = listIdsOf(database, rule)
  const mayIn = (step: AutomationTrigger | AutomationAction, test: (listId: number) => boolean) => {
    const listId = getListIdFromStep(step, rule)
    return !listId || !present.includes(listId) || test(listId)
  }
  return (
    caller.user !== undefined &&
    !caller.user.deprecated_at &&
    mayIn(trigger, id => mayWatch(from, organizationId, id)) &&
    actions.every(action => mayIn(action, id => mayInList(from, id, neededBy[action.type])))
  )
}
/** As people are told of it. */
const show = (database: Database, rule: Automation): Automation =>
  rule.deprecated_at || hasRights(database, rule) ? rule : { ...rule, lacksRights: true }

/** They lie in the person's organizations, and in those that have let them into a list. */
export function findAllSeen(from: ReadContext): Automation[] {
  const { database, caller } = from
  const organizationIds = findOrganizationIdsOf(database, caller.user?.id ?? 0)
  const ofLists = `SELECT organizationId FROM lists JOIN workspaces ON workspaces.id = workspaceId
    WHERE lists.id IN (SELECT value FROM json_each(?))`
  const found = automations.findAll(
    database,
    `organizationId IN (SELECT value FROM json_each(?) UNION ${ofLists}) AND deprecated_at IS NULL ORDER BY id`,
    JSON.stringify(organizationIds),
    JSON.stringify(findSeenPlaces(from).listIds),
  )
  return found.flatMap(automation => (may(from, automation, 'see') ? show(database, automation) : []))
}

/** Also a deleted one: what it did still names it. */
export function findSeen(from: ReadContext, { organizationId, uuid }: AutomationIdentifiers): Automation | undefined {
  const [automation] = automations.findAll(from.database, 'organizationId = ? AND uuid = ?', organizationId, uuid)
  return automation && may(from, automation, 'see') ? show(from.database, automation) : undefined
}

export function getSeen(from: ReadContext, named: AutomationIdentifiers): Automation {
  const automation = findSeen(from, named)
  if (!automation) throw new TavrikError('NOT_FOUND', 'There is no such automation')
  return automation
}

const countBytes = (steps: AutomationSteps): number => Buffer.byteLength(JSON.stringify([steps.trigger, steps.actions]))
const sumOfBytes = `SELECT total(octet_length("trigger") + octet_length(actions)) AS held FROM automations
  WHERE organizationId = ? AND deprecated_at IS NULL`

/**
 * Steps as they come from outside: complete, within the organization, and on lists that are this person's to automate.
 */
export function checkSteps(
  from: ReadContext,
  organizationId: number,
  given: { trigger: object; actions: readonly unknown[] },
  before?: AutomationSteps,
): AutomationSteps {
  const steps = { trigger: given.trigger, actions: given.actions } as AutomationSteps
  const fault =
    findFaultInSteps(steps) ?? (JSON.stringify(steps).length > maxStepsLength && 'The automation is too long')
  if (fault) throw new TavrikError('API_VALIDATION_FAILED', fault)
  const { held } = from.database.prepare(sumOfBytes).get(organizationId) as { held: number }
  requireRoom({ held, before: before ? countBytes(before) : 0, after: countBytes(steps) })
  const workedOn = getListIdsOfSteps(steps)
  const isAdministrator = mayInOrganization(from, organizationId, 'updateOrganizationAutomations')
  for (const id of uniq([...workedOn, ...getNamedListIds(steps)])) {
    if (findOrganizationId(from.database, listTarget(id)) !== organizationId) throw new TavrikError('NOT_FOUND')
    if (!isAdministrator)
      requireRight(from, listTarget(id), workedOn.includes(id) ? 'updateListAutomations' : 'getListEntries')
  }
  return steps
}

export function changeAutomation(
  call: WriteContext & { identifiers: AutomationIdentifiers },
  valuesFor: (before: Automation) => Partial<Automation>,
): { result: Automation; changes: ResourceChange[] } {
  const { database, identifiers, now } = call
  const before = automations.get(database, getSeen(call, identifiers).id)
  const isAllowed =
    mayInOrganization(call, before.organizationId, 'updateOrganizationAutomations') ||
    listIdsOf(database, before).every(id => mayInList(call, id, 'updateListAutomations'))
  if (!isAllowed) throw new TavrikError('FORBIDDEN')
  if (before.deprecated_at) throw new TavrikError('RESOURCE_ALREADY_DEPRECATED')
  const after = automations.change(database, before.id, { ...valuesFor(before), updated_at: now })
  return { result: show(database, after), changes: [{ resource: 'AUTOMATION', before, after }] }
}

/** The rules that this person leaves running. Others stop, and say why. */
export const findRulesLeft = (database: Database, userId: number): LeftRunning[] =>
  automations.findAll(database, 'stepsBy = ? AND deprecated_at IS NULL ORDER BY id', userId).flatMap(before => {
    const listIds = uniq([...getListIdsOfSteps(before), ...getNamedListIds([before.trigger, before.actions])])
    const lent = readLent(database, 'automationId', before.id) ?? findLentRights(database, userId, listIds)
    if (!lent) return []
    const pass: LeftRunning['pass'] = (stepsBy, now) => {
      const after = automations.change(database, before.id, { stepsBy, updated_at: now })
      keepLent(database, 'automationId', before.id, lent)
      return { resource: 'AUTOMATION', before, after }
    }
    return { organizationId: before.organizationId, pass }
  })
