import { defineResource } from '../resource'
import { findRight, findViewers, listTarget } from '../rights/rights'
import { findRecord } from './records'

export default defineResource('LIST', {
  read: (from, { id }) =>
    findRight(from, listTarget(id), { evenIfArchived: true }) ? findRecord(from.database, 'lists', id) : undefined,
  viewers: ({ database }, { id }) => findViewers(database, listTarget(id)),
})
