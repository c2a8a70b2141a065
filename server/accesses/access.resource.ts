import { defineResource } from '../resource'
import { readOwnAccesses } from './accesses'

export default defineResource('ACCESS', {
  read: ({ database, caller }, { resourceType, resourceId }) =>
    caller.user && readOwnAccesses(database, caller.user.id).find(access => access.resourceType === resourceType && access.resourceId === resourceId),
})
