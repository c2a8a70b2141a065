import { readElements } from '../elements/elements'
import { findRight, listTarget, type ReadContext, requireRight } from '../rights/rights'
import { defineRoutes } from '../routes'
import { readArchivedLists } from './archive'
import { listOf, readListsIn, workspaceOf } from './changing'
import { getRecord } from './records'
import { showList } from './show-list'

const readSeenListsIn = (from: ReadContext, workspaceId: number) =>
  readListsIn(from.database, workspaceId)
    .filter(({ id }) => findRight(from, listTarget(id)))
    .map(list => showList(from, list))

export default defineRoutes({
  'GET workspaces/:workspaceAllId/lists': call => readSeenListsIn(call, workspaceOf(call).id),
  'POST workspaces/:workspaceAllId/lists': call =>
    call.act('CREATE_LIST', {}, { ...call.body, workspaceId: workspaceOf(call).id }),
  async 'PUT workspaces/:workspaceAllId/lists/sort'(call) {
    await call.act('REORDER_LISTS_OF_WORKSPACE', workspaceOf(call), call.body)
    return readSeenListsIn(call, workspaceOf(call).id)
  },

  'GET lists/:listAllId'(call) {
    const { id } = listOf(call)
    requireRight(call, listTarget(id), 'getList')
    return showList(call, getRecord(call.database, 'lists', id))
  },
  'PUT lists/:listAllId': call => call.act('UPDATE_LIST', listOf(call), call.body),
  'PUT lists/:listAllId/visibility': call => call.act('UPDATE_LIST_VISIBILITY', listOf(call), call.body),
  'PUT lists/:listAllId/background': call => call.act('UPDATE_LIST_BACKGROUND', listOf(call), call.body),
  async 'PUT lists/:listAllId/move/:workspaceAllId'(call) {
    const workspaceId = workspaceOf(call).id
    await call.act('MOVE_LIST_TO_WORKSPACE', {}, { ...call.body, listId: listOf(call).id, workspaceId })
    return readSeenListsIn(call, workspaceId)
  },
  'POST clone/list/:listAllId/workspace/:workspaceAllId': call =>
    call.act('CLONE_LIST', { id: listOf(call).id }, { ...call.body, workspaceId: workspaceOf(call).id }),
  async 'PUT lists/:listAllId/resource-type'(call) {
    const list = await call.act('MIGRATE_LIST_TYPE', listOf(call), call.body)
    // Whoever may convert a list is kept from none of its fields.
    requireRight(call, listTarget(listOf(call).id), 'updateList')
    return { list, elements: readElements(call.database, listOf(call).id) }
  },
  'PUT lists/:listAllId/owner': call => call.act('TRANSFER_LIST_OWNERSHIP', listOf(call), call.body),
  'PUT lists/:listAllId/apps/:targetAppType/owner': call =>
    call.act('TRANSFER_LIST_APP_OWNERSHIP', listOf(call), { targetAppType: String(call.path.targetAppType) }),
  'DELETE lists/:listAllId/image': call => call.act('DELETE_LIST_IMAGE', listOf(call), {}),
  'DELETE lists/:listAllId/cover-image': call => call.act('DELETE_LIST_COVER_IMAGE', listOf(call), {}),

  'DELETE lists/:listAllId': call => call.act('DEPRECATE_LIST', listOf(call), call.query),
  'GET users/me/deprecated-lists': readArchivedLists,
  'GET workspaces/:workspaceAllId/deprecated-lists'(call) {
    const { id } = workspaceOf(call)
    return readArchivedLists(call).filter(({ workspaceId }) => workspaceId === id)
  },
  'PUT deprecated-lists/:listAllId/restore': call => call.act('RESTORE_LIST', listOf(call), call.query),
  'DELETE deprecated-lists/:listAllId': call => call.act('DELETE_LIST', listOf(call), {}),
})
