import { defineRoutes } from '../routes'
import { getId, getRecord } from './records'
import { listPlace, requireRight, workspacePlace } from './rights'
import { readSeenLists, readWorkspacesWithLists } from './workspaces'

export default defineRoutes({
  'GET users/me/workspacesWithLists': ({ database, user }) => readWorkspacesWithLists(database, user.id),
  'POST workspaces': ({ act, body }) => act('CREATE_WORKSPACE', {}, body),
  'GET workspaces/:workspaceAllId'(call) {
    const id = getId(call.database, 'workspaces', call.path.workspaceAllId)
    requireRight(call, workspacePlace(id), 'getWorkspace')
    return getRecord(call.database, 'workspaces', id)
  },
  'GET workspaces/:workspaceAllId/lists'({ database, path, user }) {
    const id = getId(database, 'workspaces', path.workspaceAllId)
    return readSeenLists(database, user.id).filter(({ workspaceId }) => workspaceId === id)
  },
  'POST workspaces/:workspaceAllId/lists': ({ act, database, path, body }) =>
    act('CREATE_LIST', {}, { ...body, workspaceId: getId(database, 'workspaces', path.workspaceAllId) }),

  'GET lists/:listAllId'(call) {
    const id = getId(call.database, 'lists', call.path.listAllId)
    requireRight(call, listPlace(id), 'getList')
    return getRecord(call.database, 'lists', id)
  },
  'PUT lists/:listAllId': ({ act, database, path, body }) => act('UPDATE_LIST', { id: getId(database, 'lists', path.listAllId) }, body),
})
