import { findRecord } from '../lists/records'
import { findRight, findViewers, workspacePlace } from '../lists/rights'
import { defineResource } from '../resource'

export default defineResource('WORKSPACE', {
  read: (from, { id }) => (findRight(from, workspacePlace(id), { evenIfArchived: true }) ? findRecord(from.database, 'workspaces', id) : undefined),
  viewers: ({ database }, { id }) => findViewers(database, workspacePlace(id)),
})
