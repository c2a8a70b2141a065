import { defineResource } from '../resource'
import { findRecord } from './records'
import { findRight, findViewers, listPlace } from './rights'

export default defineResource('LIST', {
  read: (from, { id }) => (findRight(from, listPlace(id), { evenIfArchived: true }) ? findRecord(from.database, 'lists', id) : undefined),
  viewers: ({ database }, { id }) => findViewers(database, listPlace(id)),
})
