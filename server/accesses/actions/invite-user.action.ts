/*
 * Gives a person without an address their name and first email, so that they can be invited. All
 * checks come before the first write: the caller must be able to share each place that reaches the
 * person, and the person must be neither registered nor already have another address. A repeated
 * action just reads the person again.
 */
import { TavrikError } from '#shared/errors/errors'
import { changed } from '../../accounts/change'
import { checkInvitedName, findKnown, noteInviter } from '../../accounts/invitations'
import { makeShortId } from '../../accounts/people'
import { defineAction } from '../../action'
import { getAccount, readPerson, toPerson } from '../persons'
import { findAccessesReaching, placeOf } from '../records'
import { requireSharing } from '../sharing'

/** Whoever reads at the address gets all that this person has: so it takes somebody who could give all of it away. */
export default defineAction(
  'INVITE_USER',
  ({ database, caller, user, now, identifiers: { id }, payload: { name, email } }) => {
    const account = getAccount(database, id)
    // The person's own organization does not count, so an access there alone ends in NOT_FOUND.
    const accesses = findAccessesReaching(database, id).filter(
      ({ resourceType, resourceId }) => resourceType !== 'Organization' || resourceId !== account.organizationId,
    )
    if (!accesses.length) throw new TavrikError('NOT_FOUND')
    for (const access of accesses) requireSharing({ database, caller }, placeOf(access))
    if (account.registered_at) throw new TavrikError('NOT_ELIGIBLE')
    const knownId = findKnown(database, email)
    // This has to precede the check of account.emails: a person who already has this very address
    // would otherwise be refused, though there is nothing left to do.
    if (knownId === id) return { result: toPerson(account), changes: [] }
    if (account.emails.length) throw new TavrikError('NOT_ELIGIBLE')
    if (knownId) throw new TavrikError('RESOURCE_ALREADY_EXISTS')
    checkInvitedName(name)
    noteInviter(database, id, user.id, email)

    const { result, changes } = changed(database, id, now, () => {
      database.prepare('UPDATE users SET fullname = ? WHERE id = ?').run(name.trim(), id)
      database
        .prepare('INSERT INTO emails (shortId, userId, email, isPrimary, isVerified) VALUES (?, ?, ?, 1, 0)')
        .run(makeShortId(), id, email)
    })
    return { result: toPerson(result), changes }
  },
  { onRepeat: ({ database, identifiers }) => readPerson(database, identifiers.id) },
)
