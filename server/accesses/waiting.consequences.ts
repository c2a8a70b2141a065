/**
 * Whoever is invited under an address gets an account that waits for them. Somebody who has an account already, and shows
 * that the address is theirs, takes over what was shared with it: by its own link nobody could come in any more.
 */
import type { Access } from '#contract/accesses'
import type { User } from '#contract/users'
import type { Change } from '../action'
import { type Consequence, defineConsequences } from '../consequences'
import { findRecords } from '../lists/records'
import { mailer } from '../mail/mailer.service'
import { addAccess, endAccess } from './accesses'
import { findAccessOf, idsOf, placeOf } from './records'

const provedOf = (user: User | undefined) =>
  (user?.emails ?? []).filter(({ isVerified }) => isVerified).map(({ email }) => email.toLowerCase())

/** One that an organization has made is the organization's to give. */
const waiting = `SELECT users.id FROM users JOIN emails ON emails.userId = users.id
  WHERE emails.email = ? AND users.id != ? AND registered_at IS NULL AND deprecated_at IS NULL
    AND users.id NOT IN (SELECT userId FROM accountClaims)`

function takeOver(what: Consequence, fromId: number, userId: number): Change[] {
  const shared = findRecords(
    what.database,
    'accesses',
    "userId = ? AND resourceType != 'Organization' AND deprecated_at IS NULL",
    fromId,
  )
  return shared.flatMap(access => {
    const place = placeOf(access)
    const { roleId, elementRestrictions, entryRestrictions, restrictionsId } = access
    const given = { userId, roleId, elementRestrictions, entryRestrictions, restrictionsId }
    const taken = findAccessOf(what.database, place, userId) ? undefined : addAccess(what, place, given)
    const ended = endAccess(what, access)
    return taken ? [ended, { resource: 'ACCESS' as const, after: taken as Access }] : [ended]
  })
}

export default defineConsequences({
  record: what =>
    what.changes.flatMap(({ resource, before, after }) => {
      if (resource !== 'CURRENT_USER' || !after?.registered_at || after.deprecated_at) return []
      // There nobody has shown anything.
      if (!mailer(what.runtime).reachesPeople) return []
      const known = provedOf(before)
      return provedOf(after)
        .filter(email => !known.includes(email))
        .flatMap(email => idsOf(what.database, waiting, email, after.id))
        .flatMap(id => takeOver(what, id, after.id))
    }),
})
