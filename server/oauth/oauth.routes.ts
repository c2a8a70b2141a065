import { type AnyCall, defineRoutes } from '../routes'
import { clients, getOwnClient, registerClient, renewSecret, showClient, valuesOf } from './clients'
import { authorize, disconnect, findConnected, readRequest } from './grants'

/** None of these records is held by a store, so nobody is told. */
const save = <T>({ write }: AnyCall, change: (now: string) => T) => write(({ now }) => ({ result: change(now) }))

export default defineRoutes({
  'GET oauth/clients': ({ database, user }) =>
    clients.findAll(database, 'userId = ? AND isFirstParty = 0 ORDER BY id', user.id).map(showClient),
  'POST oauth/clients': call => save(call, now => registerClient(call.database, call.user, call.body, now)),
  'PUT oauth/clients/:clientId'(call) {
    const { database, user, path, body } = call
    return save(call, () =>
      showClient(clients.change(database, getOwnClient(database, user, path.clientId).id, valuesOf(body))),
    )
  },
  'POST oauth/clients/:clientId/secret': call =>
    save(call, () => renewSecret(call.database, getOwnClient(call.database, call.user, call.path.clientId))),
  'DELETE oauth/clients/:clientId'(call) {
    const { database, user, path } = call
    return save(
      call,
      () =>
        void database
          .prepare('DELETE FROM oauthClients WHERE id = ?')
          .run(getOwnClient(database, user, path.clientId).id),
    )
  },

  'GET oauth/grants': ({ database, user }) => findConnected(database, user.id).map(showClient),
  'DELETE oauth/grants/:clientId': call =>
    save(call, () => disconnect(call.database, call.user.id, call.path.clientId)),

  'GET oauth/requests/:requestKey': ({ database, user, path }) =>
    readRequest(database, user.id, String(path.requestKey)),
  'POST oauth/requests/:requestKey/authorization'(call) {
    const consent = { userId: call.user.id, sessionId: call.caller.sessionId as number }
    return save(call, () => ({ redirectUri: authorize(call.database, consent, String(call.path.requestKey)) }))
  },
})
