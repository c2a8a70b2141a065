/*
 * Removes one of a person's addresses, though never the primary one, and withdraws their password
 * keys within the same change.
 */
import { TavrikError } from '#shared/errors/errors'
import { defineAction } from '../../action'
import { findOwnAddress } from '../addresses'
import { changed } from '../change'
import { withdrawKeys } from '../keys'

export default defineAction('DEPRECATE_EMAIL', ({ database, user, now, payload }) => {
  // The row is deleted by the id found here, not by the payload's.
  const { id, isPrimary } = findOwnAddress(user, payload.emailId)
  if (isPrimary) throw new TavrikError('NOT_ELIGIBLE')
  return changed(database, user.id, now, () => {
    database.prepare('DELETE FROM emails WHERE id = ?').run(id)
    // Whoever reads there may have asked for one.
    withdrawKeys(database, 'password', user.id)
  })
})
