import { defineAction } from '../../action'
import { at, listViews } from '../shelves'
import { createView } from '../views'

export default defineAction('CREATE_LIST_VIEW', call =>
  createView(call, at(listViews, call.identifiers.listId), call.identifiers.uuid, call.payload),
)
