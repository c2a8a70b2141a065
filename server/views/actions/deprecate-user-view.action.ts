import { defineAction } from '../../action'
import { archive, at, userViews } from '../shelves'

export default defineAction('DEPRECATE_USER_VIEW', call =>
  archive(call, at(userViews, call.user.id), call.identifiers.uuid),
)
