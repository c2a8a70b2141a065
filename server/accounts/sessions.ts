/** Who is signed in, one session a device. */
import type { AnyCall } from '../routes'
import type { Caller, Database } from '../runtime'
import { readAccount } from './people'
import { makeToken, readToken } from './tokens'

const [minute, day] = [60_000, 86_400_000]
/** A session ends when nobody used it for so long. */
const restsFor = 90 * day

export interface NewSession {
  userId?: number
  /** The access whose password was given. */
  accessUuid?: string
  /** What the browser calls itself. */
  device: string
}

export function openSession(database: Database, { userId, accessUuid, device }: NewSession): string {
  const { name, token, hash } = makeToken()
  const now = Date.now()
  database.prepare('DELETE FROM sessions WHERE used_at < ?').run(now - restsFor)
  database
    .prepare('INSERT INTO sessions (name, hash, userId, accessUuid, device, created_at, used_at) VALUES (?, ?, ?, ?, ?, ?, ?)')
    .run(name, hash, userId ?? null, accessUuid ?? null, device.slice(0, 200), now, now)
  return token
}

export function findCaller(database: Database, token: string): Caller | undefined {
  const { name, fits } = readToken(token)
  const session = database.prepare('SELECT * FROM sessions WHERE name = ?').get(name) as
    | { id: number; hash: string; userId: number | null; accessUuid: string | null; used_at: number }
    | undefined
  const now = Date.now()
  if (!session || !fits(session.hash) || session.used_at < now - restsFor) return undefined
  // Not with every request: reading must not wait for the disk.
  if (session.used_at < now - 10 * minute) database.prepare('UPDATE sessions SET used_at = ? WHERE id = ?').run(now, session.id)
  const user = session.userId === null ? undefined : readAccount(database, session.userId)
  return { user, sessionId: session.id, accessUuid: session.accessUuid ?? undefined }
}

export const endSession = (database: Database, sessionId: number) => database.prepare('DELETE FROM sessions WHERE id = ?').run(sessionId)

export const endSessionsOf = (database: Database, userId: number, exceptId = 0) =>
  database.prepare('DELETE FROM sessions WHERE userId = ? AND id != ?').run(userId, exceptId)

/**
 * The page's copy of the token, for pictures and downloads, and by which windows notice a sign-in elsewhere: so scripts
 * may read it. An empty token takes it away.
 */
export function tokenCookie(token: string, { request, runtime }: AnyCall): string {
  const isSecure = request.url.startsWith('https:') || (runtime.settings.isBehindProxy && request.headers.get('x-forwarded-proto') === 'https')
  return `access_token=${token}; Path=/; SameSite=Lax; Max-Age=${token ? restsFor / 1000 : 0}${isSecure ? '; Secure' : ''}`
}
