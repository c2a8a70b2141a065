/**
 * Keys that let somebody who is signed in at one app into another. Each works once, in the browser that has come for it,
 * while the session lasts from which it was made.
 */
import { TavrikError } from '#shared/errors/errors'
import { hashOf, makeToken, readToken } from '../accounts/tokens'
import type { Database } from '../runtime'

export const lifetimeMs = 60_000

/** `browser`: the hash of its cookie. */
export function issueArrival(database: Database, sessionId: number, browser: string): string {
  const { name, token, hash } = makeToken()
  const now = Date.now()
  database.prepare('DELETE FROM appArrivals WHERE expires_at < ?').run(now)
  database
    .prepare('INSERT INTO appArrivals (name, hash, browser, sessionId, expires_at) VALUES (?, ?, ?, ?, ?)')
    .run(name, hash, browser, sessionId, now + lifetimeMs)
  return token
}

export function takeArrival(
  database: Database,
  key: string,
  cookie: string | undefined,
): { userId: number; suite: string } {
  const { name, fits } = readToken(key)
  const arrival = database
    .prepare(
      `SELECT appArrivals.hash, userId, coalesce(suite, sessions.name) AS suite FROM appArrivals JOIN sessions ON sessions.id = sessionId
      WHERE appArrivals.name = ? AND browser = ? AND expires_at > ?`,
    )
    .get(name, cookie ? hashOf(cookie) : null, Date.now()) as
    | { hash: string; userId: number; suite: string }
    | undefined
  if (!arrival || !fits(arrival.hash)) throw new TavrikError('HASH_INVALID')
  database.prepare('DELETE FROM appArrivals WHERE name = ?').run(name)
  return arrival
}
