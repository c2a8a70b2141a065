import { defineResource } from '../resource'
import { readAccount } from './people'

export default defineResource('CURRENT_USER', {
  read: ({ database, caller }) => (caller.user ? readAccount(database, caller.user.id) : undefined),
})
