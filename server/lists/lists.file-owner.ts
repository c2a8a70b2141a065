import { defineFileOwner } from '../files/owner'
import { findRight, listPlace, permits } from './rights'
import { seesFile } from './seen-files'

export default defineFileOwner({
  field: 'listId',
  sees: (from, id) => Boolean(findRight(from, listPlace(id))),
  mayRead(from, id, found) {
    const right = findRight(from, listPlace(id))
    return right !== undefined && permits(right, 'getListFiles') && seesFile(from, right, found)
  },
  mayChange: (from, id) => permits(findRight(from, listPlace(id)), 'updateListFiles'),
})
