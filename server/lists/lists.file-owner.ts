import { defineFileOwner } from '../files/owner'
import { findRight, listTarget, permits } from '../rights/rights'
import { seesFile } from './seen-files'

export default defineFileOwner({
  field: 'listId',
  sees: (from, id) => Boolean(findRight(from, listTarget(id))),
  mayRead(from, id, found) {
    const right = findRight(from, listTarget(id))
    return right !== undefined && permits(right, 'getListFiles') && seesFile(from, right, found)
  },
  mayChange: (from, id) => permits(findRight(from, listTarget(id)), 'updateListFiles'),
})
