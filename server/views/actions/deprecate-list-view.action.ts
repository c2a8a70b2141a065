import { defineAction } from '../../action'
import { archive, at, listViews } from '../shelves'

export default defineAction('DEPRECATE_LIST_VIEW', call =>
  archive(call, at(listViews, call.identifiers.listId), call.identifiers.uuid),
)
