import { readAccount } from '../accounts/people'
import { defineResource } from '../resource'

export default defineResource('CURRENT_USER', {
  read: ({ database, caller }) => (caller.user ? readAccount(database, caller.user.id) : undefined),
})
