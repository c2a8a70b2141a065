/** Who belongs to an organization, and whose accounts it manages. */
import type { Account } from '#contract/accounts'
import type { Group } from '#contract/groups'
import { TavrikError } from '#shared/errors/errors'
import type { Permission } from '#shared/people/roles'
import { type AccessWriteContext, addAccess, endAccess } from '../accesses/accesses'
import { getAccount } from '../accesses/persons'
import { findAccessOf, idsOf } from '../accesses/records'
import { checkRole } from '../accesses/rules'
import { changed } from '../accounts/change'
import type { ResourceChange } from '../action'
import { organizationTarget, type ReadContext, requireRight } from '../rights/rights'
import type { Database } from '../runtime'
import { putIntoGroup, takeOutOfGroup } from './groups'
import { findLeftRunning } from './left-running'
import { findGroups, organizations, readGroupsOf } from './records'

export const isOwner = (database: Database, organizationId: number, userId: number): boolean =>
  findAccessOf(database, organizationTarget(organizationId), userId)?.roleId === 'organizationOwner'

/** Whoever has a role there already keeps it. */
export function addMember(
  writing: AccessWriteContext,
  organizationId: number,
  userId: number,
  access: { uuid?: string; roleId?: string } = {},
): ResourceChange[] {
  const place = organizationTarget(organizationId)
  const { roleId } = access
  if (roleId !== undefined) checkRole(place, roleId)
  const everybody = findGroups(writing.database, 'organizationId = ? AND isAllUsers', organizationId)[0] as Group
  const changes = everybody.userIds.includes(userId) ? [] : putIntoGroup(writing, everybody, userId).changes
  if (roleId === undefined || findAccessOf(writing.database, place, userId)) return changes
  return [...changes, { resource: 'ACCESS', after: addAccess(writing, place, { ...access, roleId, userId }) }]
}

/** Without an organization: back to the one that they own, or to a new one. */
export function moveAccount(
  { database, now }: AccessWriteContext,
  userId: number,
  organizationId?: number,
): ResourceChange[] {
  const [owned] = idsOf(
    database,
    "SELECT resourceId AS id FROM accesses WHERE userId = ? AND roleId = 'organizationOwner' AND deprecated_at IS NULL",
    userId,
  )
  return changed(database, userId, now, () =>
    // Only the organization that manages an account can shut it.
    database
      .prepare('UPDATE users SET organizationId = ?, deactivated_at = NULL WHERE id = ?')
      .run(organizationId ?? owned ?? null, userId),
  ).changes
}

/** What they were given in its lists and workspaces stays: they are a guest there from now on. */
export function removeMember(
  writing: AccessWriteContext,
  organizationId: number,
  { id, organizationId: managedBy }: Pick<Account, 'id' | 'organizationId'>,
): ResourceChange[] {
  const { database } = writing
  if (isOwner(database, organizationId, id)) throw new TavrikError('FORBIDDEN')
  const access = findAccessOf(database, organizationTarget(organizationId), id)
  const goOn = managedBy === organizationId ? findLeftRunning(database, id, organizationId) : undefined
  database.prepare('DELETE FROM accountClaims WHERE userId = ? AND organizationId = ?').run(id, organizationId)
  return [
    ...readGroupsOf(database, organizationId).flatMap(group =>
      group.userIds.includes(id) ? takeOutOfGroup(writing, group, id).changes : [],
    ),
    ...(access ? [endAccess(writing, access)] : []),
    ...(managedBy === organizationId ? moveAccount(writing, id) : []),
    ...(goOn?.(writing) ?? []),
  ]
}

/** Where a directory looks after the accounts, nobody changes them beside it. */
export function requireManualProvisioning(database: Database, organizationId: number): void {
  if (!organizations.get(database, organizationId).allowManualProvisioning)
    throw new TavrikError('FORBIDDEN_BY_ORGANIZATION')
}

/** An account that the organization manages, for somebody who may do this to it. The owner's is their own. */
export function openManaged(
  from: ReadContext,
  organizationId: number,
  userId: number,
  permission: Permission,
): Account {
  requireRight(from, organizationTarget(organizationId), permission)
  const account = getAccount(from.database, userId)
  const isOutOfReach = userId !== from.caller.user?.id && isOwner(from.database, organizationId, userId)
  if (account.organizationId !== organizationId || isOutOfReach) throw new TavrikError('FORBIDDEN')
  return account
}
