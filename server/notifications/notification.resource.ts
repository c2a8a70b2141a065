import { defineResource } from '../resource'
import { openInbox } from './inbox'

export default defineResource('NOTIFICATION', {
  read: (from, { id }) => from.caller.user && openInbox(from).find(id),
})
