import { defineAction } from '../../action'
import { at, listViews } from '../shelves'
import { createView, requireForm, requireReadScopeToMail } from '../views'

export default defineAction('CREATE_LIST_VIEW', call => {
  requireForm(call.payload.type, call.payload.settings)
  requireReadScopeToMail(call, call.identifiers.listId, call.payload.settings)
  return createView(call, at(listViews, call.identifiers.listId), call.identifiers.uuid, call.payload)
})
