import { defineAction } from '../../action'
import { at, listViews } from '../shelves'
import { updateView } from '../views'

export default defineAction('UPDATE_LIST_VIEW', call =>
  updateView(call, at(listViews, call.identifiers.listId), call.identifiers.uuid, call.payload),
)
