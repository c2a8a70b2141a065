/** What programs outside ask first: who they are here, what they may see, with whom it is shared. */
import { TavrikElementcategories } from '#shared/elements/element-categories'
import { readAccesses, readOwnAccesses, toRead } from '../accesses/read'
import { getId, getRecord } from '../lists/records'
import { showList } from '../lists/show-list'
import {
  type AccessTarget,
  findOpenPlaces,
  listTarget,
  type ReadContext,
  requireRight,
  workspaceTarget,
} from '../rights/rights'
import { defineRoutes } from '../routes'

function readPeople(from: ReadContext, place: AccessTarget) {
  requireRight(from, place, toRead[place.resourceType])
  return readAccesses(from, place).users
}

export default defineRoutes({
  'GET users/me': ({ user }) => user,
  'GET users/me/accesses': readOwnAccesses,
  'GET users/me/lists-without-workspace-access'(call) {
    const { listIds, workspaceIds } = findOpenPlaces(call)
    const lists = listIds.map(id => getRecord(call.database, 'lists', id))
    return lists
      .filter(({ workspaceId, deprecated_at }) => !deprecated_at && !workspaceIds.includes(workspaceId))
      .map(list => showList(call, list))
  },
  'GET lists/:listAllId/users': call =>
    readPeople(call, listTarget(getId(call.database, 'lists', call.path.listAllId))),
  'GET workspaces/:workspaceAllId/users': call =>
    readPeople(call, workspaceTarget(getId(call.database, 'workspaces', call.path.workspaceAllId))),
  'GET elementcategories': () => TavrikElementcategories,
})
