import { findRecord } from '../lists/records'
import { defineResource } from '../resource'
import { findRight, findViewers, workspaceTarget } from '../rights/rights'

export default defineResource('WORKSPACE', {
  read: (from, { id }) =>
    findRight(from, workspaceTarget(id), { evenIfArchived: true })
      ? findRecord(from.database, 'workspaces', id)
      : undefined,
  viewers: ({ database }, { id }) => findViewers(database, workspaceTarget(id)),
})
