import { defineFileOwner } from '../files/owner'
import { findRight, listPlace, permits } from './rights'

export default defineFileOwner({
  field: 'listId',
  mayRead: (from, id) => permits(findRight(from, listPlace(id)), 'getListFiles'),
  mayChange: (from, id) => permits(findRight(from, listPlace(id)), 'updateListFiles'),
})
