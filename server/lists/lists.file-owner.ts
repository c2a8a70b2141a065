import { defineFileOwner } from '../files/owner'
import { findRight, listPlace, permits } from './rights'

export default defineFileOwner({
  field: 'listId',
  sees: (from, id) => Boolean(findRight(from, listPlace(id))),
  mayRead: (from, id) => permits(findRight(from, listPlace(id)), 'getListFiles'),
  mayChange: (from, id) => permits(findRight(from, listPlace(id)), 'updateListFiles'),
})
