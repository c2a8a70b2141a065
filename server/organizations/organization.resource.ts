import { findRight, findViewers, organizationPlace } from '../lists/rights'
import { defineResource } from '../resource'
import { readOrganization } from './organizations'

export default defineResource('ORGANIZATION', {
  read: (from, { id }) => (findRight(from, organizationPlace(id)) ? readOrganization(from, id) : undefined),
  viewers: ({ database }, { id }) => findViewers(database, organizationPlace(id)),
})
