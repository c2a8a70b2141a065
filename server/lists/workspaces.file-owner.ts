import { defineFileOwner } from '../files/owner'
import { findRight, permits, workspacePlace } from './rights'

export default defineFileOwner({
  field: 'workspaceId',
  mayRead: (from, id) => permits(findRight(from, workspacePlace(id)), 'getWorkspace'),
  mayChange: (from, id) => permits(findRight(from, workspacePlace(id)), 'updateWorkspace'),
})
