/** Other people as everybody may know them. */
import type { Account } from '#contract/accounts'
import type { AllId } from '#contract/define'
import type { Person } from '#contract/people'
import { TavrikError } from '#shared/errors/errors'
import { readAccount, toPublicUser } from '../accounts/people'
import { columnOfAllId } from '../core/table'
import type { Database } from '../runtime'
import { idsOf } from './records'

/**
 * Of the emails only their number is added here, not the addresses.
 */
export const toPerson = (account: Account): Person => ({
  ...toPublicUser(account),
  registered_at: account.registered_at,
  emailCount: account.emails.length,
  organizationId: account.organizationId as number,
  updated_at: account.updated_at,
})

/**
 * Spreading into a new array keeps sort from reordering what the caller passed. The comparison is
 * numeric, as the default one would put 10 before 9. Each id must belong to an existing account,
 * because a missing one is not caught here.
 */
export const readPersons = (database: Database, ids: Iterable<number>): Person[] =>
  [...ids].sort((a, b) => a - b).map(id => toPerson(readAccount(database, id) as Account))

/** Those who have deleted their accounts are found only to be named. */
export function getAccount(database: Database, allId: AllId, { evenIfDeleted = false } = {}): Account {
  const [id] = idsOf(database, `SELECT id FROM users WHERE ${columnOfAllId(allId)} = ?`, allId)
  const account = id === undefined ? undefined : readAccount(database, id)
  // Unknown and deleted people get the same error, so a caller cannot tell one from the other.
  if (!account || (account.deprecated_at && !evenIfDeleted))
    throw new TavrikError('NOT_FOUND', 'There is no such person')
  return account
}

/**
 * Deleted accounts are still returned here, whereas an unknown id throws NOT_FOUND.
 */
export const readPerson = (database: Database, allId: AllId): Person =>
  toPerson(getAccount(database, allId, { evenIfDeleted: true }))
