import type { User } from '#contract/users'
import { defineResource } from '../resource'

export default defineResource('CURRENT_USER', {
  read: ({ database, caller }) => database.prepare('SELECT * FROM users WHERE id = ?').get(caller.user?.id ?? null) as User | undefined,
})
