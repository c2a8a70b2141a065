/**
 * Keys that let somebody who is signed in at one app into another. Each works once, in the browser that has come for it,
 * while the session lasts from which it was made.
 */
import { TavrikError } from '#shared/errors/errors'
import { hashOf, recordsByToken } from '../accounts/tokens'
import type { Database } from '../runtime'

export const lifetimeMs = 60_000

/** `browser`: the hash of its cookie. */
const arrivals = recordsByToken<{ browser: string; sessionId: number }>('appArrivals')

export const issueArrival = (database: Database, sessionId: number, browser: string): string =>
  arrivals.add(database, { browser, sessionId }, lifetimeMs)

export function takeArrival(
  database: Database,
  key: string,
  cookie: string | undefined,
): { userId: number; suite: string } {
  const arrival = arrivals.find(database, key)
  if (!cookie || arrival?.browser !== hashOf(cookie)) throw new TavrikError('HASH_INVALID')
  arrivals.remove(database, arrival)
  return database
    .prepare('SELECT userId, coalesce(suite, name) AS suite FROM sessions WHERE id = ?')
    .get(arrival.sessionId)
}
