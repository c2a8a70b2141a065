/**
 * The account that owns the templates. Nobody signs in as it: it has neither address nor password, and was never
 * registered, so it counts neither as a user nor as the first one.
 */
import type { User } from '#contract/users'
import { createUUID } from '#shared/utils/random'
import { makeShortId, readAccount } from '../accounts/people'
import { nextHiddenId } from '../core/hidden-ids'
import type { Database } from '../runtime'

/** Beside the numbers of the sample people: see `users.isSample`. */
const isOfSystem = -1

/** Made at its first use. */
export function openSystemAccount(database: Database): User {
  const known = database.prepare('SELECT id FROM users WHERE isSample = ?').get(isOfSystem) as
    | { id: number }
    | undefined
  return readAccount(database, known?.id ?? addSystemAccount(database)) as User
}

function addSystemAccount(database: Database): number {
  const id = nextHiddenId(database, 'users')
  const shortId = makeShortId()
  const now = new Date().toISOString()
  database
    .prepare(
      `INSERT INTO users (id, uuid, shortId, username, fullname, isSample, created_at, updated_at) VALUES (?, ?, ?, ?, 'Tavrik', ?, ?, ?)`,
    )
    .run(id, createUUID(), shortId, `templates-${shortId}`, isOfSystem, now, now)
  return id
}
