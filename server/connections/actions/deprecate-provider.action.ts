import { TavrikError } from '#shared/errors/errors'
import { changed } from '../../accounts/change'
import { defineAction } from '../../action'

export default defineAction('DEPRECATE_PROVIDER', ({ database, user, now, payload }) =>
  changed(database, user.id, now, () => {
    const { changes } = database
      .prepare('DELETE FROM providers WHERE uuid = ? AND userId = ?')
      .run(payload.providerUUID, user.id)
    if (!changes) throw new TavrikError('NOT_FOUND')
  }),
)
