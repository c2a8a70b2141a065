import { defineAction } from '../../action'
import { readFilterValues } from '../filters'
import { at, change, listFilters } from '../shelves'

export default defineAction('UPDATE_LIST_FILTER', call =>
  change(call, at(listFilters, call.identifiers.listId), call.identifiers.uuid, readFilterValues(call.payload)),
)
