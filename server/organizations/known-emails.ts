import type { Account, EmailAddress } from '#contract/accounts'
import { getAccount } from '../accesses/persons'
import { findRight, organizationTarget, permits, type ReadContext } from '../rights/rights'
import { findOrganizationIdsOf } from './records'

const invitedFromWithin =
  'SELECT email FROM inviters JOIN users ON users.id = inviterId WHERE userId = ? AND (inviterId = ? OR organizationId = ?)'

/**
 * What its administrators see. Everybody can add everybody to an organization of their own: that must not give away
 * addresses. The one by which somebody was invited is known there already.
 */
export function findKnownEmails(
  { database, caller }: ReadContext,
  organizationId: number,
  account: Account,
): EmailAddress[] {
  if (account.organizationId === organizationId) return account.emails
  const invited = database.prepare(invitedFromWithin).get(account.id, caller.user?.id ?? 0, organizationId) as
    | { email: string | null }
    | undefined
  return account.emails.filter(
    ({ email }) => invited && (!account.registered_at || email.toLowerCase() === invited.email?.toLowerCase()),
  )
}

/** For readers who may be anybody: their own address, or one that an organization shows them anyway. */
export function findSeenEmail(from: ReadContext, userId: number): string | undefined {
  const account = getAccount(from.database, userId, { evenIfDeleted: true })
  const administered = findOrganizationIdsOf(from.database, userId).filter(id =>
    permits(findRight(from, organizationTarget(id)), 'getOrganizationUsers'),
  )
  const seen =
    userId === from.caller.user?.id ? account.emails : administered.flatMap(id => findKnownEmails(from, id, account))
  return seen.find(({ isPrimary }) => isPrimary)?.email
}
