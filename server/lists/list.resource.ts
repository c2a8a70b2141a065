import { defineResource } from '../resource'
import { findRight, findViewers, listTarget } from '../rights/rights'
import { findRecord } from './records'
import { showList } from './show-list'

export default defineResource('LIST', {
  read: (from, { id }) => {
    const list = findRight(from, listTarget(id), { evenIfArchived: true }) && findRecord(from.database, 'lists', id)
    return list && showList(from, list)
  },
  viewers: ({ database }, { id }) => findViewers(database, listTarget(id)),
})
