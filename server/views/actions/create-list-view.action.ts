import { defineAction } from '../../action'
import { at, listViews } from '../shelves'
import { createView, requireReadScopeToMail, takeForm } from '../views'

export default defineAction('CREATE_LIST_VIEW', call => {
  const { payload, identifiers } = call
  const view = { ...payload, ...(payload.settings && { settings: takeForm(payload.type, payload.settings) }) }
  requireReadScopeToMail(call, identifiers.listId, view.settings)
  return createView(call, at(listViews, identifiers.listId), identifiers.uuid, view)
})
