/**
 * Somebody invites an address that nobody has confirmed yet: what they share waits for whoever comes by the letter. When
 * its owner confirms it in another account, all that goes there.
 */
import type { User } from '#contract/users'
import { isWorkspacePrivateChat } from '#shared/lists/resource-types'
import { addAccess, endAccess } from '../accesses/accesses'
import { findAccessOf, idsOf, placeOf, type StoredAccess } from '../accesses/records'
import { rules } from '../accesses/rules'
import type { Change } from '../action'
import { type Consequence, defineConsequences } from '../consequences'
import { findRecord, findRecords } from '../lists/records'
import { putIntoGroup, takeOutOfGroup } from '../organizations/groups'
import { findGroups } from '../organizations/records'
import type { Database } from '../runtime'

const findConfirmed = (before: User, after: User): string[] => {
  const known = new Set(before.emails?.filter(({ isVerified }) => isVerified).map(({ id }) => id))
  return after.emails?.filter(({ id, isVerified }) => isVerified && !known.has(id)).map(({ email }) => email) ?? []
}

/** An account that an organization has made waits for its own letter. */
const waiting = `SELECT users.id FROM users JOIN emails ON userId = users.id
  WHERE email = ? AND users.id != ? AND registered_at IS NULL AND users.id NOT IN (SELECT userId FROM accountClaims)`

function canMove(database: Database, access: StoredAccess): boolean {
  const place = placeOf(access)
  const workspace = place.resourceType === 'Workspace' && findRecord(database, 'workspaces', place.resourceId)
  return access.roleId !== rules[place.resourceType].owner && !(workspace && isWorkspacePrivateChat(workspace))
}

function takeOver({ database, now }: Consequence, userId: number, invitedId: number): Change[] {
  const writing = { database, now }
  const accesses = findRecords(database, 'accesses', 'deprecated_at IS NULL AND userId = ? ORDER BY id', invitedId)
  const moved = accesses
    .filter(access => canMove(database, access))
    .flatMap((access): Change[] => {
      const { roleId, elementRestrictions, entryRestrictions, restrictionsId } = access
      const place = placeOf(access)
      const values = { userId, roleId, elementRestrictions, entryRestrictions, restrictionsId }
      const isMember = findAccessOf(database, place, userId) !== undefined
      return [
        ...(isMember ? [] : [{ resource: 'ACCESS' as const, after: addAccess(writing, place, values) }]),
        endAccess(writing, access),
      ]
    })
  // Everybody stays in the organization of their own.
  const groups = findGroups(
    database,
    `deprecated_at IS NULL AND id IN (SELECT groupId FROM groupUsers WHERE userId = ?1)
      AND organizationId != (SELECT organizationId FROM users WHERE id = ?1)`,
    invitedId,
  )
  const joined = groups.flatMap(group => [
    ...putIntoGroup(writing, group, userId).changes,
    ...takeOutOfGroup(writing, group, invitedId).changes,
  ])
  return [...joined, ...moved]
}

export default defineConsequences({
  record: what =>
    what.changes.flatMap(({ resource, before, after }) =>
      resource === 'CURRENT_USER' && before?.registered_at && after && !after.deprecated_at
        ? findConfirmed(before, after).flatMap(email =>
            idsOf(what.database, waiting, email, after.id).flatMap(id => takeOver(what, after.id, id)),
          )
        : [],
    ),
})
