/** Writes accesses, for actions that have checked the rights themselves. */
import type { Access } from '#contract/accesses'
import { createUUID } from '#shared/utils/random'
import { forgetPassword } from '../accounts/password-accesses'
import type { ResourceChange } from '../action'
import { addRecord, changeRecord } from '../lists/records'
import type { AccessTarget, WriteContext } from '../rights/rights'
import { findAccesses, findAccessOf, type StoredAccess, toAccess } from './records'
import { rules, withoutRestrictions } from './rules'

/** Nobody asks here who it is. */
export type AccessWriteContext = Omit<WriteContext, 'caller'> & Partial<WriteContext>

/**
 * The order of the spreads decides who wins. A uuid within access replaces the generated one,
 * which lets a caller choose it, while created_at and updated_at come last and are always the same
 * now. Leave uuid out rather than pass undefined, which would also replace the generated one.
 */
export const addAccess = (
  { database, now }: AccessWriteContext,
  place: AccessTarget,
  access: Pick<Access, 'roleId'> & Partial<StoredAccess>,
): Access =>
  toAccess(
    addRecord(database, 'accesses', { uuid: createUUID(), ...place, ...access, created_at: now, updated_at: now }),
  )

/**
 * The record in before gives both the id of the row to write and the old side of the reported
 * change, so pass it as it was read, without the new values. An updated_at within values is
 * overridden by now.
 */
export function changeAccess(
  { database, now }: AccessWriteContext,
  before: StoredAccess,
  values: Partial<StoredAccess>,
): ResourceChange {
  const after = changeRecord(database, 'accesses', before.id as number, { ...values, updated_at: now })
  return { resource: 'ACCESS', before: toAccess(before), after: toAccess(after) }
}

/**
 * The row stays and is only marked with deprecated_at. That is why a public access can be opened
 * again later by setting the mark back to null.
 */
export function endAccess(writing: AccessWriteContext, access: StoredAccess): ResourceChange {
  if (access.provider === 'password') forgetPassword(writing.database, access.uuid)
  return changeAccess(writing, access, { deprecated_at: writing.now })
}

export const giveAccess = (writing: AccessWriteContext, place: AccessTarget, userId: number, roleId: string): Access =>
  addAccess(writing, place, { userId, roleId })

/** Whoever makes a list or workspace owns it. */
export const giveOwnerAccess = (writing: AccessWriteContext, place: AccessTarget, userId: number): Access =>
  giveAccess(writing, place, userId, rules[place.resourceType].owner)

/** The former owner stays as an administrator. */
export function handOverOwnership(writing: AccessWriteContext, place: AccessTarget, userId: number): ResourceChange[] {
  const { owner, usual } = rules[place.resourceType]
  const own = findAccessOf(writing.database, place, userId)
  // Nothing is written if this person is already the owner, so asking twice yields no second
  // change.
  if (own?.roleId === owner) return []
  // The elements are evaluated in order: former owners are lowered first, then the new one is
  // raised. The other way round, the search for owners would also find the new one and lower them
  // again. Somebody who already has an access here gets it changed, so no second one is added for
  // them.
  return [
    ...findAccesses(writing.database, place, 'roleId = ?3', owner).map(former =>
      changeAccess(writing, former, { roleId: usual }),
    ),
    own
      ? changeAccess(writing, own, { roleId: owner, ...withoutRestrictions })
      : { resource: 'ACCESS', after: giveOwnerAccess(writing, place, userId) },
  ]
}

/** For a place that is deleted for good. */
export const dropAccesses = (writing: AccessWriteContext, place: AccessTarget): ResourceChange[] =>
  findAccesses(writing.database, place).map(access => endAccess(writing, access))
