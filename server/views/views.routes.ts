import type { AllId, BodyOf } from '#contract/define'
import { viewTypes } from '#shared/views/view-types'
import { getId } from '../lists/records'
import type { ReadContext } from '../rights/rights'
import { defineRoutes } from '../routes'
import { appTypeOf, openPreferredListView, openPreferredUserView, prefer } from './preferred'
import {
  at,
  findOne,
  getOne,
  listFilters,
  listViews,
  readSeen,
  type ShelfAddress,
  type ShelfResource,
  userViews,
  workspaceViews,
} from './shelves'

type In<Path> = ReadContext & { path: Path }
const listIdOf = ({ database, path }: In<{ listAllId: AllId }>) => getId(database, 'lists', path.listAllId)
const workspaceIdOf = ({ database, path }: In<{ workspaceAllId: AllId }>) =>
  getId(database, 'workspaces', path.workspaceAllId)

const ofList = (call: In<{ listAllId: AllId }>) => at(listViews, listIdOf(call))
const ofWorkspace = (call: In<{ workspaceAllId: AllId }>) => at(workspaceViews, workspaceIdOf(call))
const ofUser = ({ user }: { user: { id: number } }) => at(userViews, user.id)
const filtersOf = (call: In<{ listAllId: AllId }>) => at(listFilters, listIdOf(call))

/** What names nothing is left for the action to refuse. */
const uuidOf = (from: ReadContext, place: ShelfAddress<ShelfResource>, allId: AllId) =>
  findOne(from, place, allId)?.uuid ?? String(allId)

const listView = (call: In<{ listAllId: AllId; viewAllId: AllId }>) => ({
  listId: listIdOf(call),
  uuid: uuidOf(call, ofList(call), call.path.viewAllId),
})
const workspaceView = (call: In<{ workspaceAllId: AllId; viewAllId: AllId }>) => ({
  workspaceId: workspaceIdOf(call),
  uuid: uuidOf(call, ofWorkspace(call), call.path.viewAllId),
})
const userView = (call: In<{ viewAllId: AllId }> & { user: { id: number } }) => ({
  uuid: uuidOf(call, ofUser(call), call.path.viewAllId),
})
const listFilter = (call: In<{ listAllId: AllId; filterAllId: AllId }>) => ({
  listId: listIdOf(call),
  uuid: uuidOf(call, filtersOf(call), call.path.filterAllId),
})

function moveOf(call: ReadContext & { body: BodyOf<'PUT users/me/views/sort'> }, place: ShelfAddress<ShelfResource>) {
  const { toSortAllId, beforeAnchorAllId, base } = call.body
  return {
    base,
    toSortUuid: uuidOf(call, place, toSortAllId),
    beforeAnchorUuid: beforeAnchorAllId === null ? null : uuidOf(call, place, beforeAnchorAllId),
  }
}

export default defineRoutes({
  'GET users/me/lists/:listAllId/views': call => readSeen(call, ofList(call)),
  'GET users/me/lists/:listAllId/views/preferred': call => openPreferredListView(call, listIdOf(call), call.query),
  'PUT users/me/lists/:listAllId/views/preferred': call =>
    call.write(() => ({ result: prefer(call, getOne(call, ofList(call), call.body.viewId)) })),
  'POST lists/:listAllId/views': ({ body: { uuid, ...view }, ...call }) =>
    call.act('CREATE_LIST_VIEW', { listId: listIdOf(call), uuid }, view),
  'PUT lists/:listAllId/views/sort': call =>
    call.act('REORDER_LIST_VIEW', { listId: listIdOf(call) }, moveOf(call, ofList(call))),
  'PUT lists/:listAllId/views/:viewAllId': call => call.act('UPDATE_LIST_VIEW', listView(call), call.body),
  'DELETE lists/:listAllId/views/:viewAllId': call => call.act('DEPRECATE_LIST_VIEW', listView(call), {}),
  'POST lists/:listAllId/views/:viewAllId/copy': call => call.act('COPY_LIST_VIEW', listView(call), call.body),
  'PUT lists/:listAllId/views/:viewAllId/migrate-mindmap': call => call.act('MIGRATE_MINDMAP_VIEW', listView(call), {}),

  'GET workspaces/:workspaceAllId/views': call => readSeen(call, ofWorkspace(call)),
  'POST workspaces/:workspaceAllId/views': ({ body: { uuid, ...view }, ...call }) =>
    call.act('CREATE_WORKSPACE_VIEW', { workspaceId: workspaceIdOf(call), uuid }, view),
  'PUT workspaces/:workspaceAllId/views/sort': call =>
    call.act('REORDER_WORKSPACE_VIEW', { workspaceId: workspaceIdOf(call) }, moveOf(call, ofWorkspace(call))),
  'PUT workspaces/:workspaceAllId/views/:viewAllId': call =>
    call.act('UPDATE_WORKSPACE_VIEW', workspaceView(call), call.body),
  'DELETE workspaces/:workspaceAllId/views/:viewAllId': call =>
    call.act('DEPRECATE_WORKSPACE_VIEW', workspaceView(call), {}),

  'GET users/me/views': call => readSeen(call, ofUser(call)),
  'GET users/me/views/preferred': call => openPreferredUserView(call, call.user.id, call.query.viewType),
  'GET users/me/calendar/preferred': call => openPreferredUserView(call, call.user.id, viewTypes.USER_CALENDAR),
  'GET users/me/views/tags/preferred': call => openPreferredUserView(call, call.user.id, viewTypes.USER_TAGS),
  'GET users/me/views/user-assignments/preferred': call =>
    openPreferredUserView(call, call.user.id, viewTypes.USER_ASSIGNMENTS),
  'GET users/me/views/:viewAllId': call => getOne(call, ofUser(call), call.path.viewAllId),
  'POST users/me/views': ({ act, request, body: { uuid, ...view } }) =>
    act('CREATE_USER_VIEW', { uuid }, { ...view, ownerAppType: appTypeOf(request) }),
  'PUT users/me/views/sort': call => call.act('REORDER_USER_VIEW', {}, moveOf(call, ofUser(call))),
  'PUT users/me/views/:viewAllId': call => call.act('UPDATE_USER_VIEW', userView(call), call.body),
  'DELETE users/me/views/:viewAllId': call => call.act('DEPRECATE_USER_VIEW', userView(call), {}),

  'GET users/me/lists/:listAllId/filters': call => readSeen(call, filtersOf(call)),
  'POST users/me/lists/:listAllId/filters': call =>
    call.act('CREATE_LIST_FILTER', { listId: listIdOf(call), uuid: call.body?.uuid }, call.body),
  'GET lists/:listAllId/filters/:filterAllId': call => getOne(call, filtersOf(call), call.path.filterAllId),
  'PUT lists/:listAllId/filters/:filterAllId': call => call.act('UPDATE_LIST_FILTER', listFilter(call), call.body),
  'DELETE lists/:listAllId/filters/:filterAllId': call => call.act('DEPRECATE_LIST_FILTER', listFilter(call), {}),
})
