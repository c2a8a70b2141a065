import { defineResource } from '../resource'
import { findRecord } from './records'
import { findRight, findViewers, workspacePlace } from './rights'

export default defineResource('WORKSPACE', {
  read: (from, { id }) => (findRight(from, workspacePlace(id)) ? findRecord(from.database, 'workspaces', id) : undefined),
  viewers: ({ database }, { id }) => findViewers(database, workspacePlace(id)),
})
