import { defineAction } from '../../action'
import { at, userViews } from '../shelves'
import { createView } from '../views'

export default defineAction('CREATE_USER_VIEW', call =>
  createView(call, at(userViews, call.user.id), call.identifiers.uuid, call.payload),
)
