import { defineAction } from '../../action'
import { at, userViews } from '../shelves'
import { updateView } from '../views'

export default defineAction('UPDATE_USER_VIEW', call =>
  updateView(call, at(userViews, call.user.id), call.identifiers.uuid, call.payload),
)
