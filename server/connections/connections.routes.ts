import { defineRoutes } from '../routes'
import { isReader, subscribe, unsubscribe } from './newsletter'

export default defineRoutes({
  'POST users/me/apikey': ({ act }) => act('CHANGE_API_KEY', {}, undefined),
  'DELETE users/me/providers/:providerUUID': ({ act, path }) =>
    act('DEPRECATE_PROVIDER', {}, { providerUUID: String(path.providerUUID) }),

  'GET users/me/newsletterStatus': ({ database, user }) => isReader(database, user.id),
  async 'PUT users/me/newsletterStatus'(call) {
    await (call.body.isSubscribed ? subscribe : unsubscribe)(call)
    return call.body.isSubscribed
  },

  'POST users/me/devices': ({ database, caller, write, body: { deviceToken, operatingSystem, appType } }) =>
    write(() => {
      database
        .prepare('INSERT OR REPLACE INTO phones (deviceToken, sessionId, operatingSystem, appType) VALUES (?, ?, ?, ?)')
        .run(deviceToken, caller.sessionId, operatingSystem, appType)
      return { result: undefined }
    }),
})
