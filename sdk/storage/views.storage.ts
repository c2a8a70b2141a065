/*
 * Places views by list, by workspace and for the user, and saved filters by list; these are
 * collections keyed by uuid, with a member for the single record. The last used views are held
 * apart as plain values: for the id 7, a list's key is list:7:last-used-view-uuid.
 */
import { collection, defineStorage, memberOf, whole } from './layout'

/**
 * A member repeats the key and owner names of its collection, so the two have to be changed
 * together.
 */
export default defineStorage({
  VIEWS: collection('VIEWS', 'uuid', { as: 'records', store: 'listViews', keyFields: ['listId', 'uuid'] }, 'listId'),
  VIEW: memberOf('VIEWS', 'uuid', 'listId'),
  WORKSPACE_VIEWS: collection(
    'WORKSPACE_VIEWS',
    'uuid',
    { as: 'records', store: 'workspaceViews', keyFields: ['workspaceId', 'uuid'] },
    'workspaceId',
  ),
  WORKSPACE_VIEW: memberOf('WORKSPACE_VIEWS', 'uuid', 'workspaceId'),
  USER_VIEWS: collection('USER_VIEWS', 'uuid', { as: 'records', store: 'userViews', keyFields: ['uuid'] }),
  USER_VIEW: memberOf('USER_VIEWS', 'uuid'),
  LAST_USED_VIEW_UUID_PER_LIST: whole(
    'LAST_USED_VIEW_UUID_PER_LIST',
    { as: 'value', key: id => `list:${id}:last-used-view-uuid` },
    'listId',
  ),
  LAST_USED_VIEW_UUID_PER_WORKSPACE: whole(
    'LAST_USED_VIEW_UUID_PER_WORKSPACE',
    { as: 'value', key: id => `workspace:${id}:last-used-view-uuid` },
    'workspaceId',
  ),
  LAST_USED_USER_VIEW_UUID: whole('LAST_USED_USER_VIEW_UUID', { as: 'value', key: () => 'last-used-user-view-uuid' }),
  LIST_FILTERS: collection(
    'LIST_FILTERS',
    'uuid',
    { as: 'records', store: 'listFilters', keyFields: ['listId', 'uuid'] },
    'listId',
  ),
  LIST_FILTER: memberOf('LIST_FILTERS', 'uuid', 'listId'),
})
