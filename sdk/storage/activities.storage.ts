/*
 * Keeps activities by uuid in two stores, one for lists and one for workspaces. The id of the
 * owner comes first in the record's key, so one owner's activities are read together.
 */
import { collection, defineStorage, memberOf } from './layout'

export default defineStorage({
  ACTIVITIES: collection(
    'ACTIVITIES',
    'uuid',
    { as: 'records', store: 'listActivities', keyFields: ['listId', 'uuid'] },
    'listId',
  ),
  LIST_ACTIVITY: memberOf('ACTIVITIES', 'uuid', 'listId'),
  LIST_ENTRY_ACTIVITY: memberOf('ACTIVITIES', 'uuid', 'listId'),
  ACTIVITIES_PER_WORKSPACE: collection(
    'ACTIVITIES_PER_WORKSPACE',
    'uuid',
    { as: 'records', store: 'workspaceActivities', keyFields: ['workspaceId', 'uuid'] },
    'workspaceId',
  ),
  WORKSPACE_ACTIVITY: memberOf('ACTIVITIES_PER_WORKSPACE', 'uuid', 'workspaceId'),
})
