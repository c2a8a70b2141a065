import { defineFileOwner } from '../files/owner'
import { readListsIn } from '../lists/changing'
import { findRight, listTarget, permits, workspaceTarget } from '../rights/rights'

export default defineFileOwner({
  field: 'workspaceId',
  sees: (from, id) =>
    Boolean(findRight(from, workspaceTarget(id))) ||
    readListsIn(from.database, id).some(list => findRight(from, listTarget(list.id))),
  mayRead: (from, id) => permits(findRight(from, workspaceTarget(id)), 'getWorkspace'),
  mayChange: (from, id) => permits(findRight(from, workspaceTarget(id)), 'updateWorkspace'),
})
