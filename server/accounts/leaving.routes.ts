import { findUnsettledPlaces } from '../organizations/succession'
import { defineRoutes } from '../routes'
import { keepTokens, readTokens } from './connector-tokens'
import { readPersonalData } from './personal-data'

export default defineRoutes({
  'GET users/me/unsettled-places': ({ database, user }) => findUnsettledPlaces(database, user.id),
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
