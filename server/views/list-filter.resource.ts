import { defineResource } from '../resource'
import { at, findOne, listFilters } from './shelves'

export default defineResource('LIST_FILTER', {
  read: (from, { listId, uuid }) => findOne(from, at(listFilters, listId), uuid),
})
