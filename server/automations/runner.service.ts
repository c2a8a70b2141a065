/**
 * Carries out the runs that are due, one after the other. Each action is a commit of its own, in which it also says that
 * it is done: so none is carried out twice, whenever the server stops.
 */
import type { Automation, AutomationAction } from '#contract/automations'
import type { EntryValues } from '#contract/entries'
import type { ListElement } from '#contract/lists'
import { runFailures } from '#shared/automations/failures'
import { activityTypes, originProviders } from '#shared/constants/data-model/activities'
import { notificationTypes } from '#shared/constants/data-model/notifications'
import { haveOneCurrency } from '#shared/elements/elements'
import { TavrikError } from '#shared/errors/errors'
import { evaluateText, evaluateValue, type FormulaData, findSource } from '#shared/expressions/evaluate'
import { constantOf, type ExpressionNode, isNode } from '#shared/expressions/nodes'
import { decimalFormats } from '#shared/formats/numbers'
import { createUUID } from '#shared/utils/random'
import { readAccount } from '../accounts/people'
import type { ResourceChange } from '../action'
import { addActivity, findNames } from '../activities/records'
import { heldLists } from '../entries/held-lists'
import { findVisibleList, readSeen } from '../entries/visible-list'
import { limits } from '../limits/limits'
import { addNotification, type NewNotification } from '../notifications/records'
import { actingFor } from '../rights/lent'
import { findUserIds, listTarget, type ReadContext } from '../rights/rights'
import type { Act, Caller, Database, Runtime } from '../runtime'
import { defineWorker } from '../worker'
import { automations, findKeeperIds, hasRights, mayWatch } from './automations'
import { type DueRun, dueRuns, isStopped } from './runs'

/** Rules that set each other off end here. */
const maxChainDepth = 5

interface FailedAction {
  uuid: string
  error: { message?: string | undefined }
}
interface EntryOfRun {
  listId: number
  uuid: string
}

function findPlace(node: ExpressionNode, run: DueRun): EntryOfRun | undefined {
  if (node.type === 'automation-trigger-entry') return { listId: run.listId, uuid: run.entryUuid }
  if (node.type === 'automation-action-entry') return run.done[String(constantOf(node.actionUUID))]
  return { listId: Number(constantOf(node.listId)), uuid: String(constantOf(node.uuid)) }
}

/** What an action reads: as whoever saved it sees it today. */
const openData = (from: ReadContext, run: DueRun): FormulaData => ({
  fields: listId => findVisibleList(from, listId)?.elementsByUuid,
  entries: () => undefined,
  matching: () => () => false,
  find(node) {
    const place = findPlace(node, run)
    return place && readSeen(from, place)
  },
  decimalFormat: from.caller.user?.settings?.decimalFormat ?? decimalFormats.DECIMAL_POINT,
  triggeredAt: run.triggered_at,
  timezone: from.caller.user?.timezone,
})

/**
 * Of the people that a rule names, those who are still in the list. Undefined when nobody is left: then the field stays as
 * it is.
 */
function keepMembers(database: Database, listId: number, persons: readonly number[]): number[] | undefined {
  const members = new Set(findUserIds(database, listTarget(listId)))
  const left = persons.filter(id => members.has(id))
  return left.length || !persons.length ? left : undefined
}

/** The same of labels: one that was removed can't be chosen by hand either. */
function keepOffered({ elementData }: ListElement, ids: readonly number[]): number[] | undefined {
  const offered = elementData?.predefinedCategories?.filter(({ deprecated_at }) => !deprecated_at) ?? []
  const left = ids.filter(wanted => offered.some(({ id }) => id === wanted))
  return left.length || !ids.length ? left : undefined
}

function readPrototype(database: Database, node: unknown, listId: number, data: FormulaData): EntryValues {
  const pairs = isNode(node) ? (node.elementValues as { elementUUID: unknown; value: unknown }[]) : []
  const abandoned: string[] = []
  const values = pairs.flatMap(({ elementUUID, value }) => {
    const uuid = String(constantOf(elementUUID))
    const field = data.fields(listId)?.[uuid]
    if (!field) throw new TavrikError('LIST_ELEMENT_NOT_FOUND')
    const source = findSource(value, data)
    if (source && !haveOneCurrency(source, field)) throw new TavrikError('BAD_REQUEST', runFailures.OTHER_CURRENCY)
    const written = evaluateValue(value, data)
    if (isNode(value) && value.type === 'persons-element-value') {
      const persons = keepMembers(database, listId, (written.persons ?? []) as number[])
      if (persons) return [[`${uuid}_persons`, persons]]
      abandoned.push(runFailures.PEOPLE_GONE)
      return []
    }
    if (isNode(value) && value.type === 'categories-element-value') {
      const categories = keepOffered(field, (written.categories ?? []) as number[])
      if (categories) return [[`${uuid}_categories`, categories]]
      abandoned.push(runFailures.LABELS_GONE)
      return []
    }
    // What the entry lacks there, such as the duration of a day, is empty here as well.
    return Object.entries(written).map(([key, each]) => [`${uuid}_${key}`, each ?? null])
  })
  // An action that has nothing else to do did nothing. Whoever counts on it has to learn that.
  if (abandoned.length && abandoned.length === pairs.length) throw new TavrikError('NOT_FOUND', abandoned[0])
  return Object.fromEntries(values)
}

/** Answers with the entry on which it has worked. */
function carryOut(
  { database, act }: { database: Database; act: Act },
  { type, inputs }: AutomationAction,
  run: DueRun,
  data: FormulaData,
): EntryOfRun {
  if (type === 'create-entry-action') {
    const created = { listId: Number(constantOf(inputs.listId)), uuid: createUUID() }
    act('CREATE_LIST_ENTRY', created, readPrototype(database, inputs.entryPrototype, created.listId, data))
    return created
  }
  const place = inputs.entryIdentifiers ? findPlace(inputs.entryIdentifiers, run) : undefined
  if (!place) throw new TavrikError('NOT_FOUND', runFailures.ENTRY_GONE)
  // What it writes into the archive nobody reads. An entry that has moved is followed when it does.
  const isCertain = isNode(inputs.entryIdentifiers) && inputs.entryIdentifiers.type === 'entry-identifiers'
  if (isCertain && heldLists(database).rows.find(place.listId, place.uuid)?.deprecated_at)
    throw new TavrikError('NOT_FOUND', runFailures.ENTRY_GONE)
  if (type === 'update-entry-action')
    act('UPDATE_LIST_ENTRY', place, readPrototype(database, inputs.entryPrototype, place.listId, data))
  else if (type === 'deprecate-entry-action') act('DEPRECATE_LIST_ENTRY', place, {})
  else {
    const { listId, uuid: listEntryUuid } = place
    const message = evaluateText(inputs.message, data)
    // What would say something of an empty field has nothing to say.
    if (message.trim()) act('CREATE_LIST_ENTRY_COMMENT', { listId, listEntryUuid, uuid: createUUID() }, { message })
  }
  return place
}

/**
 * Whoever saved the steps counts on it, and has no reason to look at its runs. Once they may no longer do what it does, those
 * who look after the automations of its list can go on with it.
 */
function tellOfEnd(writing: { database: Database; now: string }, rule: Automation, listId: number): ResourceChange[] {
  const { database } = writing
  const recipients = hasRights(database, rule) ? [rule.stepsBy as number] : findKeeperIds(database, listId)
  const told = {
    ...findNames(writing.database, { listId }),
    listId,
    notificationType: notificationTypes.SUBSCRIPTION,
    activityType: activityTypes.TYPE.DEACTIVATED_AUTOMATION,
    activityCreated_in: activityTypes.CREATED_IN.ORGANIZATION,
    activityChangedData: { automation: { name: rule.name } },
    provider: originProviders.automation.id,
  }
  return recipients.flatMap(id => {
    const user = readAccount(database, id)
    return user && !user.deprecated_at ? addNotification(writing, user, told as NewNotification) : []
  })
}

/** The run is over: it stands in the history, and counts for or against its rule. */
function end(
  { database }: Runtime,
  now: string,
  rule: Automation,
  run: DueRun,
  failedAction?: FailedAction,
): ResourceChange[] {
  const before = automations.get(database, run.automationId)
  const consecutiveErrorCount = failedAction ? before.consecutiveErrorCount + 1 : 0
  database.prepare('DELETE FROM automationRuns WHERE id = ?').run(run.id)
  const told = addActivity(
    { database, now, caller: {} },
    {
      type: activityTypes.TYPE.AUTOMATION_RUN,
      created_in: activityTypes.CREATED_IN.ORGANIZATION,
      organizationId: rule.organizationId,
      originProvider: originProviders.automation.id,
      originData: { automationUUID: rule.uuid },
      changedData: { automation: rule, failedAction, context: { actions: run.done } },
    },
  )
  if (before.consecutiveErrorCount === consecutiveErrorCount) return [told]
  const after = automations.change(database, run.automationId, { consecutiveErrorCount, updated_at: now })
  const hasStopped = isStopped(after) && !isStopped(before)
  const changed: ResourceChange = { resource: 'AUTOMATION', before, after }
  return [told, changed, ...(hasStopped ? tellOfEnd({ database, now }, after, run.listId) : [])]
}

async function carryOutRun(runtime: Runtime, due: DueRun, signal: AbortSignal): Promise<void> {
  const { database } = runtime
  const rule = automations.get(database, due.automationId)
  if (isStopped(rule)) {
    await runtime.writeAs({})(() => {
      database.prepare('DELETE FROM automationRuns WHERE automationId = ?').run(due.automationId)
      return { result: undefined }
    })
    return
  }
  const acting = actingFor(database, rule.stepsBy, 'automationId', rule.id)
  const { user } = acting
  const origin = { provider: originProviders.automation.id, data: { automationUUID: rule.uuid } }
  const entry = database.prepare('SELECT id FROM entries WHERE listId = ? AND uuid = ?').get(due.listId, due.entryUuid)
  const wordsOf = entry && { holder: 'entries', holderId: entry.id as number }
  const caller: Caller = { ...acting, origin, chain: due.chain, wordsOf }
  let run = due
  const left = rule.actions.filter(({ uuid }) => !due.done[uuid])
  // Somebody has taken the others out of the rule while the server stood still.
  if (!left.length)
    await runtime.writeAs({})(({ now }) => ({ result: undefined, changes: end(runtime, now, rule, due) }))
  for (const action of left) {
    try {
      if (run.fault) throw new TavrikError('BAD_REQUEST', run.fault)
      if (!user || user.deprecated_at) throw new TavrikError('FORBIDDEN', runFailures.OWNER_GONE)
      if (!mayWatch({ database, caller }, rule.organizationId, run.listId))
        throw new TavrikError('FORBIDDEN', runFailures.LIST_OUT_OF_SIGHT)
      if (run.chain.length > maxChainDepth) throw new TavrikError('API_LIMIT_EXCEEDED', runFailures.LONG_CHAIN)
      if (run.chain.length > 1) limits(runtime).count('chainedRun', `#${user.id}`)
      run = await runtime.writeAs(caller)(({ act, now }) => {
        const place = carryOut({ database, act }, action, run, openData({ database, caller }, run))
        const result = dueRuns.change(database, run.id, { done: { ...run.done, [action.uuid]: place } })
        return { result, changes: action === left.at(-1) ? end(runtime, now, rule, result) : [] }
      })
    } catch (error) {
      if (!(error instanceof TavrikError)) throw error
      const failed = { uuid: action.uuid, error: { message: error.message } }
      await runtime.writeAs({})(({ now }) => ({ result: undefined, changes: end(runtime, now, rule, run, failed) }))
      return
    }
    if (signal.aborted) return
  }
}

/** Who had their turn last. */
const lastBy = new WeakMap<Database, number>()
/** People take turns: thousands of runs of one must not hold up the single run of another. */
function findNext(database: Database, except: readonly unknown[]): DueRun | undefined {
  const find = (after: number) =>
    dueRuns.findAll(
      database,
      'stepsBy > ? AND id NOT IN (SELECT value FROM json_each(?)) ORDER BY stepsBy, id LIMIT 1',
      after,
      JSON.stringify(except),
    )[0]
  return find(lastBy.get(database) ?? -1) ?? find(-1)
}

export default defineWorker({
  about: 'Automations',
  next({ database }, { others }) {
    const due = findNext(database, others)
    return due ? [{ key: due.id, due }] : []
  },
  async work({ due }, { runtime, signal }) {
    lastBy.set(runtime.database, due.stepsBy)
    await carryOutRun(runtime, due, signal)
  },
  async giveUp({ due }, runtime) {
    const rule = automations.get(runtime.database, due.automationId)
    const run = dueRuns.get(runtime.database, due.id)
    const uuid = rule.actions.find(action => !run.done[action.uuid])?.uuid ?? ''
    const failed = { uuid, error: { message: undefined } }
    await runtime.writeAs({})(({ now }) => ({ result: undefined, changes: end(runtime, now, rule, run, failed) }))
  },
})
