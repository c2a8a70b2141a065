import { defineResource } from '../resource'
import { findRight, findViewers, organizationTarget } from '../rights/rights'
import { readOrganization } from './organizations'

export default defineResource('ORGANIZATION', {
  read: (from, { id }) => (findRight(from, organizationTarget(id)) ? readOrganization(from, id) : undefined),
  viewers: ({ database }, { id }) => findViewers(database, organizationTarget(id)),
})
