/**
 * Whoever gains or loses a right hears of that, and the members of a place hear who else is there, and under which name.
 * What one organization knows and allows ends at its border: its groups, and strangers where it lets none in.
 */
import { isEqual, omit, pick } from 'es-toolkit'
import type { Access } from '#contract/accesses'
import type { Account } from '#contract/accounts'
import { TavrikError } from '#shared/errors/errors'
import { byPrecedence } from '#shared/people/accesses'
import type { ResourceChange } from '../action'
import { type Consequence, defineConsequences } from '../consequences'
import { mayOnlyWrite } from '../forms/asked'
import { findRecords } from '../lists/records'
import { organizations } from '../organizations/records'
import { type AccessTarget, findOrganizationId, findRight, listTarget, workspaceTarget } from '../rights/rights'
import type { Database, Listener, Tell } from '../runtime'
import { addAccess, endAccess } from './accesses'
import { toPerson } from './persons'
import { readRecipients, seesAccess, showAccess } from './read'
import {
  findAccesses,
  findAccessesReaching,
  findAccessOf,
  findReached,
  findUserIdsWithin,
  placeOf,
  toAccess,
} from './records'

const ofGroup = `deprecated_at IS NULL AND groupId IN (
  WITH RECURSIVE around (id) AS (SELECT ?1 UNION SELECT groupId FROM subgroups JOIN around ON subgroupId = around.id) SELECT id FROM around)`

const asShown = (account: object) => omit(toPerson(account as Account), ['updated_at'])

/** Accesses that stay as they are, but reach other people now, or people who look different. */
function findOutdated(database: Database, changes: readonly ResourceChange[]): Access[] {
  const found = changes.flatMap(({ resource, before, after }) => {
    if (resource === 'GROUP' && before && after) return findRecords(database, 'accesses', ofGroup, after.id)
    if (resource === 'CURRENT_USER' && before && after && !isEqual(asShown(before), asShown(after)))
      return findAccessesReaching(database, after.id)
    return []
  })
  return [...new Map(found.map(access => [access.id, toAccess(access)])).values()]
}

function findConcerned(database: Database, change: ResourceChange): Iterable<number> {
  if (change.resource === 'ACCESS') return findReached(database, [change.after ?? change.before ?? {}])
  if (change.resource !== 'GROUP') return []
  const [before, after] = [change.before, change.after].map(
    group => new Set(group && [...group.userIds, ...findUserIdsWithin(database, group.subgroupIds)]),
  )
  return [...(before ?? []), ...(after ?? [])].filter(id => before?.has(id) !== after?.has(id))
}

function tellOfAccess({ database }: Consequence, tell: Tell, access: Access, isNew: boolean): void {
  const { resourceType, resourceId: id } = access
  if (resourceType === 'Organization') {
    tell.viewers('ORGANIZATION', { id }, { messagetype: 'sync', modelName: 'organization', organizationId: id })
    return
  }
  if (access.provider && !isNew) tell.visitors(access, { messagetype: 'sync', modelName: 'accesses' })
  const action = access.deprecated_at ? 'delete' : isNew ? 'create' : 'update'
  const recipients = readRecipients(database, access.deprecated_at ? [] : [access])
  const sayTo = (caller: Listener) => {
    const right = findRight({ database, caller }, placeOf(access))
    if (!seesAccess(right, access)) return undefined
    return { messagetype: 'push', action, data: { access: showAccess(right, access), ...recipients } } as const
  }
  if (resourceType === 'List')
    tell.viewers('LIST', { id }, caller => {
      const said = sayTo(caller)
      return said && { ...said, modelName: 'list-accesses', listIdentifier: id }
    })
  else
    tell.viewers('WORKSPACE', { id }, caller => {
      const said = sayTo(caller)
      return said && { ...said, modelName: 'workspace-accesses', workspaceIdentifier: id }
    })
}

/** Lists and workspaces that belong to another organization now. */
function findMoved({ database, changes }: Consequence): AccessTarget[] {
  return changes.flatMap(({ resource, before, after }): AccessTarget[] => {
    if (!before || !after) return []
    if (resource === 'LIST') return before.workspaceId === after.workspaceId ? [] : [listTarget(after.id)]
    if (resource !== 'WORKSPACE' || before.organizationId === after.organizationId) return []
    const lists = findRecords(database, 'lists', 'workspaceId = ?', after.id)
    return [workspaceTarget(after.id), ...lists.map(({ id }) => listTarget(id))]
  })
}

/** Whom a group of the former organization has let in stays, as a person. Nobody there lets others in by it any more. */
function leaveGroups(what: Consequence): ResourceChange[] {
  const { database } = what
  const isForeign = `groupId IN (SELECT id FROM groups WHERE organizationId IS NOT ?3)`
  return findMoved(what).flatMap(place => {
    const foreign = findAccesses(database, place, isForeign, findOrganizationId(database, place) ?? 0).sort(
      byPrecedence,
    )
    return foreign.flatMap((access): ResourceChange[] => {
      const values = pick(access, ['roleId', 'elementRestrictions', 'entryRestrictions', 'restrictionsId'])
      const alone = [...findReached(database, [access])].filter(id => !findAccessOf(database, place, id))
      return [
        ...alone.map(
          (userId): ResourceChange => ({ resource: 'ACCESS', after: addAccess(what, place, { userId, ...values }) }),
        ),
        endAccess(what, access),
      ]
    })
  })
}

const letsStrangersRead = (access: Access | undefined) =>
  Boolean(access?.provider && !access.deprecated_at) && !mayOnlyWrite(access?.roleId)

/** What is open already stays so until somebody closes it. */
function checkStrangers({ database, changes }: Consequence): void {
  for (const { resource, before, after } of changes) {
    if (resource !== 'ACCESS' || !letsStrangersRead(after as Access) || letsStrangersRead(before as Access)) continue
    const organizationId = findOrganizationId(database, placeOf(after as Access))
    if (organizationId && organizations.find(database, organizationId)?.settings.preventExternalUserAccesses)
      throw new TavrikError('FORBIDDEN_BY_ORGANIZATION')
  }
}

export default defineConsequences({
  recordFirst: leaveGroups,
  check: checkStrangers,
  /** Devices that hear nothing now ask later when the accesses of a place last changed. */
  record({ database, changes, now }) {
    for (const { id } of findOutdated(database, changes))
      database.prepare('UPDATE accesses SET updated_at = ? WHERE id = ?').run(now, id)
    return []
  },
  tell({ tell, ...what }) {
    const { database, changes } = what
    for (const userId of new Set(changes.flatMap(change => [...findConcerned(database, change)]))) {
      tell.user(userId, { messagetype: 'sync', modelName: 'accesses' })
      tell.user(userId, { messagetype: 'sync', modelName: 'workspaces' })
    }
    for (const { resource, before, after } of changes)
      if (resource === 'ACCESS' && after) tellOfAccess(what, tell, after as Access, !before)
    for (const access of findOutdated(database, changes)) tellOfAccess(what, tell, access, false)
  },
})
