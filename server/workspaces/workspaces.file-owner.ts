import { defineFileOwner } from '../files/owner'
import { readListsIn } from '../lists/changing'
import { findRight, listPlace, permits, workspacePlace } from '../lists/rights'

export default defineFileOwner({
  field: 'workspaceId',
  sees: (from, id) =>
    Boolean(findRight(from, workspacePlace(id))) || readListsIn(from.database, id).some(list => findRight(from, listPlace(list.id as number))),
  mayRead: (from, id) => permits(findRight(from, workspacePlace(id)), 'getWorkspace'),
  mayChange: (from, id) => permits(findRight(from, workspacePlace(id)), 'updateWorkspace'),
})
