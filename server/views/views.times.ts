import { defineTimes } from '../lists/times'
import { permits } from '../rights/rights'
import { findChangeTime } from './change-time'

export default defineTimes({
  list: ({ database, id, right }) => ({
    views: permits(right, 'getListViews') ? findChangeTime(database, 'listViews', 'listId', id) : null,
    filters: permits(right, 'getListFilters') ? findChangeTime(database, 'listFilters', 'listId', id) : null,
  }),
  workspace: ({ database, id, right }) => ({
    views: permits(right, 'getWorkspaceViews') ? findChangeTime(database, 'workspaceViews', 'workspaceId', id) : null,
  }),
  person: ({ database, user }) => ({ userViews: findChangeTime(database, 'userViews', 'userId', user.id) ?? '' }),
})
