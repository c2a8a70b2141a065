import { invite } from '../accounts/invitations'
import { getId } from '../lists/records'
import { listPlace, requireRight, workspacePlace } from '../lists/rights'
import { defineRoutes } from '../routes'
import { readAccesses, readOwnAccesses } from './accesses'

export default defineRoutes({
  'GET users/me/sync-accesses': ({ database, user }) => readOwnAccesses(database, user.id),

  'GET lists/:listAllId/accesses'(call) {
    const place = listPlace(getId(call.database, 'lists', call.path.listAllId))
    requireRight(call, place, 'getListAccesses')
    return readAccesses(call.database, place)
  },
  'POST lists/:listAllId/accesses': ({ act, database, path, body }) => act('CREATE_LIST_ACCESS', { listId: getId(database, 'lists', path.listAllId) }, body),
  'PUT lists/:listAllId/accesses/:accessAllId': ({ act, database, path, body }) =>
    act('UPDATE_LIST_ACCESS', { listId: getId(database, 'lists', path.listAllId) }, { ...body, uuid: String(path.accessAllId) }),
  'DELETE lists/:listAllId/accesses/:accessAllId': ({ act, database, path }) =>
    act('DELETE_LIST_ACCESS', { listId: getId(database, 'lists', path.listAllId) }, { uuid: String(path.accessAllId) }),
  'POST lists/:listAllId/invites'(call) {
    requireRight(call, listPlace(getId(call.database, 'lists', call.path.listAllId)), 'createListAccesses')
    return invite(call, { fullname: call.body.name, email: call.body.email })
  },

  'GET workspaces/:workspaceAllId/accesses'(call) {
    const place = workspacePlace(getId(call.database, 'workspaces', call.path.workspaceAllId))
    requireRight(call, place, 'getWorkspaceAccesses')
    return readAccesses(call.database, place)
  },
  'POST workspaces/:workspaceAllId/accesses': ({ act, database, path, body }) =>
    act('CREATE_WORKSPACE_ACCESS', { workspaceId: getId(database, 'workspaces', path.workspaceAllId) }, body),
  'PUT workspaces/:workspaceAllId/accesses/:accessAllId': ({ act, database, path, body }) =>
    act('UPDATE_WORKSPACE_ACCESS', { workspaceId: getId(database, 'workspaces', path.workspaceAllId) }, { ...body, uuid: String(path.accessAllId) }),
  'DELETE workspaces/:workspaceAllId/accesses/:accessAllId': ({ act, database, path }) =>
    act('DELETE_WORKSPACE_ACCESS', { workspaceId: getId(database, 'workspaces', path.workspaceAllId) }, { uuid: String(path.accessAllId) }),
  'POST workspaces/:workspaceAllId/invites'(call) {
    requireRight(call, workspacePlace(getId(call.database, 'workspaces', call.path.workspaceAllId)), 'createWorkspaceAccesses')
    return invite(call, { fullname: call.body.name, email: call.body.email })
  },
})
