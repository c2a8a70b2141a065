import { defineResource } from '../resource'
import { readOwnAccesses } from './read'

export default defineResource('ACCESS', {
  read: (from, { resourceType, resourceId }) =>
    readOwnAccesses(from).find(access => access.resourceType === resourceType && access.resourceId === resourceId),
})
