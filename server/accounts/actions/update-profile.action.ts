import { TavrikError } from '#shared/errors/errors'
import { replaceDiacriticsWithAsciiCharacters } from '#shared/text/ascii'
import { defineAction } from '../../action'
import { changed } from '../change'

export default defineAction('UPDATE_CURRENT_USER_PROFILE', ({ database, user, now, payload }) => {
  const { fullname, imageLink, isImagePreferred, initials } = payload
  const username = payload.username && replaceDiacriticsWithAsciiCharacters(payload.username)
  const isTaken =
    username && database.prepare('SELECT 1 FROM users WHERE username = ? AND id != ?').get(username, user.id)
  if (isTaken) throw new TavrikError('RESOURCE_ALREADY_EXISTS')
  return changed(database, user.id, now, () => {
    database
      .prepare(
        `UPDATE users SET fullname = coalesce(?, fullname), username = coalesce(?, username), initials = coalesce(?, initials),
        isImagePreferred = coalesce(?, isImagePreferred) WHERE id = ?`,
      )
      .run(
        fullname?.trim() ?? null,
        username ?? null,
        initials ?? null,
        isImagePreferred === undefined ? null : Number(isImagePreferred),
        user.id,
      )
    if (imageLink === null)
      database.prepare('UPDATE users SET imageLink = NULL, isImagePreferred = 0 WHERE id = ?').run(user.id)
  })
})
