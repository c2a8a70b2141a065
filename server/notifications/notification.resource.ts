import { defineResource } from '../resource'
import { openInbox } from './inbox'

export default defineResource('NOTIFICATION', {
  read: ({ database, caller: { user } }, { id }) => user && openInbox(database, user).find(id),
})
