import { findRight, organizationPlace } from '../lists/rights'
import { defineResource } from '../resource'
import { findGroups } from './records'

export default defineResource('GROUP', {
  read: (from, { id }) => findGroups(from.database, 'id = ?', id).find(({ organizationId }) => findRight(from, organizationPlace(organizationId))),
})
