/** What was shared with an address follows that address, not the account that happens to stand for it. */
import { isWorkspacePrivateChat } from '#shared/lists/resource-types'
import { type AccessWriteContext, addAccess, endAccess } from '../accesses/accesses'
import { findAccessOf, placeOf, type StoredAccess } from '../accesses/records'
import { rules } from '../accesses/rules'
import type { ResourceChange } from '../action'
import { findRecord, findRecords } from '../lists/records'
import type { Database } from '../runtime'
import { putIntoGroup, takeOutOfGroup } from './groups'
import { findGroups } from './records'

/** A private chat is of the two people who began it. */
function canMove(database: Database, access: StoredAccess): boolean {
  const place = placeOf(access)
  const workspace = place.resourceType === 'Workspace' && findRecord(database, 'workspaces', place.resourceId)
  return access.roleId !== rules[place.resourceType].owner && !(workspace && isWorkspacePrivateChat(workspace))
}

/** Everybody stays in the organization that manages their account. `isMeant` leaves out what was given to the account itself. */
export function passShares(
  writing: AccessWriteContext,
  fromId: number,
  toId: number,
  isMeant: (access: StoredAccess) => boolean = () => true,
): ResourceChange[] {
  const { database } = writing
  const groups = findGroups(
    database,
    `deprecated_at IS NULL AND id IN (SELECT groupId FROM groupUsers WHERE userId = ?1)
      AND organizationId IS NOT (SELECT organizationId FROM users WHERE id = ?1)`,
    fromId,
  )
  const joined = groups.flatMap(group => [
    ...putIntoGroup(writing, group, toId).changes,
    ...takeOutOfGroup(writing, group, fromId).changes,
  ])
  const moved = findRecords(database, 'accesses', 'deprecated_at IS NULL AND userId = ? ORDER BY id', fromId)
    .filter(access => canMove(database, access) && isMeant(access))
    .flatMap((access): ResourceChange[] => {
      const { roleId, elementRestrictions, entryRestrictions, restrictionsId } = access
      const place = placeOf(access)
      const values = { userId: toId, roleId, elementRestrictions, entryRestrictions, restrictionsId }
      const isMember = findAccessOf(database, place, toId) !== undefined
      return [
        ...(isMember ? [] : [{ resource: 'ACCESS' as const, after: addAccess(writing, place, values) }]),
        endAccess(writing, access),
      ]
    })
  return [...joined, ...moved]
}
