import { TavrikError } from '#shared/errors/errors'
import { getAccount } from '../accesses/persons'
import { findUnsettledPlaces } from '../organizations/succession'
import { defineRoutes } from '../routes'
import { changeAccount } from './change'
import { keepTokens, readTokens } from './connector-tokens'
import { readPersonalData } from './personal-data'

export default defineRoutes({
  'GET users/me/unsettled-places': ({ database, user }) => findUnsettledPlaces(database, user),
  async 'PUT admin/successor'(call) {
    const { database, user, body } = call
    if (!user.isSuperAdmin) throw new TavrikError('FORBIDDEN')
    const { id, registered_at } = getAccount(database, body.userId)
    if (!registered_at) throw new TavrikError('NOT_ELIGIBLE')
    await changeAccount(call, id, () => database.prepare('UPDATE users SET isSuperAdmin = 1 WHERE id = ?').run(id))
  },
  'GET users/me/personal-data': readPersonalData,

  'GET users/me/tokens': ({ database, user }) => readTokens(database, user.id),
  'PUT users/me/tokens': ({ write, database, user, body }) =>
    write(
      () => {
        keepTokens(database, user.id, body)
        return { result: readTokens(database, user.id) }
      },
      { onRepeat: () => readTokens(database, user.id) },
    ),
})
