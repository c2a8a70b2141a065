/*
 * Says how accesses are kept: as records by resource type and id, and besides as one value for
 * each list, workspace and organization, under a key that bears its id.
 */
import { defineStorage, itemOf, whole } from './layout'

export default defineStorage({
  ACCESSES: whole('ACCESSES', { as: 'records', store: 'accesses', keyFields: ['resourceType', 'resourceId'] }),
  ACCESS: itemOf('ACCESSES', ['resourceType', 'resourceId']),
  ACCESSES_PER_LIST: whole('ACCESSES_PER_LIST', { as: 'value', key: id => `list:${id}:accesses` }, 'listId'),
  ACCESSES_PER_WORKSPACE: whole(
    'ACCESSES_PER_WORKSPACE',
    { as: 'value', key: id => `workspace:${id}:accesses` },
    'workspaceId',
  ),
  ACCESSES_PER_ORGANIZATION: whole(
    'ACCESSES_PER_ORGANIZATION',
    { as: 'value', key: id => `organization:${id}:accesses` },
    'organizationId',
  ),
})
