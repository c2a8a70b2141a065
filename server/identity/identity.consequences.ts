/**
 * Somebody invites an address that nobody has confirmed yet: what they share waits for whoever comes by the letter. When
 * its owner confirms it in another account, all that goes there.
 */
import type { User } from '#contract/users'
import { idsOf } from '../accesses/records'
import { defineConsequences } from '../consequences'
import { mailer } from '../mail/mailer.service'
import { passShares } from '../organizations/pass-shares'

const findConfirmed = (before: User | undefined, after: User): string[] => {
  const known = new Set(before?.emails?.filter(({ isVerified }) => isVerified).map(({ id }) => id))
  return after.emails?.filter(({ id, isVerified }) => isVerified && !known.has(id)).map(({ email }) => email) ?? []
}

/** An account that an organization has made waits for its own letter. */
const waiting = `SELECT users.id FROM users JOIN emails ON userId = users.id
  WHERE email = ? AND users.id != ? AND registered_at IS NULL AND deprecated_at IS NULL
    AND users.id NOT IN (SELECT userId FROM accountClaims)`

export default defineConsequences({
  record: what =>
    what.changes.flatMap(({ resource, before, after }) => {
      if (resource !== 'CURRENT_USER' || !after?.registered_at || after.deprecated_at) return []
      // Where no mail arrives, an address counts without a letter: nobody has shown anything.
      if (!mailer(what.runtime).reachesPeople) return []
      return findConfirmed(before, after).flatMap(email =>
        idsOf(what.database, waiting, email, after.id).flatMap(id => passShares(what, id, after.id)),
      )
    }),
})
