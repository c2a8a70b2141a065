import { defineAction } from '../../action'
import { archive, at, listFilters } from '../shelves'

export default defineAction('DEPRECATE_LIST_FILTER', call =>
  archive(call, at(listFilters, call.identifiers.listId), call.identifiers.uuid),
)
