import { defineResource } from '../resource'
import { findRight, organizationTarget } from '../rights/rights'
import { findGroups } from './records'

export default defineResource('GROUP', {
  read: (from, { id }) =>
    findGroups(from.database, 'id = ?', id).find(({ organizationId }) =>
      findRight(from, organizationTarget(organizationId)),
    ),
})
