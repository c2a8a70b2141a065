/** What users have let this server see, until they have chosen a calendar. A page holds only a name for it. */
import { randomUUID } from 'node:crypto'
import { TavrikError } from '#shared/errors/errors'
import type { Database } from '../../runtime'

/** In milliseconds. */
const lifetime = 60 * 60_000

/** Nobody has chosen a calendar with these. */
export const forgetOldGrants = (database: Database): void =>
  void database.prepare('DELETE FROM calendarGrants WHERE granted_at < ?').run(Date.now() - lifetime)

export function keepGrant(database: Database, userId: number, refreshToken: string): string {
  const handle = randomUUID()
  forgetOldGrants(database)
  database.prepare('INSERT INTO calendarGrants VALUES (?, ?, ?, ?)').run(handle, userId, refreshToken, Date.now())
  return handle
}

export function getGrant(database: Database, userId: number, handle: string): string {
  const found = database
    .prepare('SELECT refreshToken FROM calendarGrants WHERE handle = ? AND userId = ? AND granted_at > ?')
    .get(handle, userId, Date.now() - lifetime) as { refreshToken: string } | undefined
  const why = 'This permission has ended. Connect the calendar again.'
  if (!found) throw new TavrikError('BAD_REQUEST', why, why)
  return found.refreshToken
}
