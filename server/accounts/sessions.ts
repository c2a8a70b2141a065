/** Who is signed in: one session a device, and one for each program that acts for somebody. */
import { TavrikError } from '#shared/errors/errors'
import { remembered } from '../core/remembered'
import type { AnyCall } from '../routes'
import type { Caller, Database } from '../runtime'
import { accountTables, readAccount } from './people'
import { makeToken, readToken } from './tokens'

const minute = 60_000
const day = 86_400_000
/** A device's session ends when nobody used it for so long. */
export const restsFor = 90 * day

/** What acts in a person's place. It may not change how one gets into the account. */
export interface Delegation {
  delegate?: 'apiKey' | 'oauthClient'
  /** Which of the OAuth clients. */
  clientId?: number
}
declare module '../runtime' {
  interface Caller extends Delegation {}
}

export interface NewSession extends Delegation {
  userId?: number
  /** The access whose password was given. */
  accessUuid?: string
  /** What the browser calls itself. */
  device: string
  /** The name of the first session of this browser. Those in the other apps of the suite came from it, and end with it. */
  suite?: string
  /** It was opened with the person's password. */
  isConfirmed?: boolean
}

export function openSession(
  database: Database,
  { userId, accessUuid, device, delegate, clientId, suite, isConfirmed }: NewSession,
): string {
  if (userId !== undefined && readAccount(database, userId)?.deactivated_at)
    throw new TavrikError('FORBIDDEN_BY_ORGANIZATION')
  const { name, token, hash } = makeToken()
  const now = Date.now()
  database.prepare('DELETE FROM sessions WHERE used_at < ? AND delegate IS NULL').run(now - restsFor)
  database
    .prepare(
      'INSERT INTO sessions (name, hash, userId, accessUuid, device, delegate, clientId, suite, created_at, used_at, confirmed_at) VALUES (?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?)',
    )
    .run(
      name,
      hash,
      userId ?? null,
      accessUuid ?? null,
      device.slice(0, 200),
      delegate ?? null,
      clientId ?? null,
      suite ?? null,
      now,
      now,
      isConfirmed ? now : null,
    )
  return token
}

/** For so long after typing their password people aren't asked for it again. */
const confirmedFor = 10 * minute
/** Somebody has typed their password in this session. */
export const confirmSession = (database: Database, { sessionId }: Caller): void =>
  void database.prepare('UPDATE sessions SET confirmed_at = ? WHERE id = ?').run(Date.now(), sessionId ?? 0)
/** Whether it is the person, and not whoever has found an open browser. */
export const isConfirmed = (database: Database, { sessionId }: Caller): boolean =>
  database
    .prepare('SELECT 1 FROM sessions WHERE id = ? AND confirmed_at > ?')
    .get(sessionId ?? 0, Date.now() - confirmedFor) !== undefined

type Session = {
  id: number
  hash: string
  userId: number | null
  accessUuid: string | null
  used_at: number
} & Delegation
const findSession = remembered(
  ['sessions'],
  (database, name: string) =>
    database.prepare('SELECT * FROM sessions WHERE name = ?').get(name) as Session | undefined,
)
const findAccount = remembered(accountTables, readAccount)

export function findCaller(database: Database, token: string): Caller | undefined {
  const { name, fits } = readToken(token)
  const session = findSession(database, name)
  const now = Date.now()
  if (!session || !fits(session.hash) || (!session.delegate && session.used_at < now - restsFor)) return undefined
  const user = session.userId === null ? undefined : findAccount(database, session.userId)
  const delegation = session.delegate && { delegate: session.delegate, clientId: session.clientId ?? undefined }
  return { user, sessionId: session.id, accessUuid: session.accessUuid ?? undefined, ...delegation }
}

/** In all apps of the suite: whoever signs out on a shared computer leaves no way in. */
export const endSession = (database: Database, sessionId: number) =>
  database
    .prepare(
      `DELETE FROM sessions WHERE coalesce(suite, name) = (SELECT coalesce(suite, name) FROM sessions WHERE id = ?)`,
    )
    .run(sessionId)

/** All of them, keys and outside applications too. With a device that stays, only the other devices. */
export const endSessionsOf = (database: Database, userId: number, exceptId = 0) =>
  database
    .prepare('DELETE FROM sessions WHERE userId = ?1 AND id != ?2 AND (?2 = 0 OR delegate IS NULL)')
    .run(userId, exceptId)

/**
 * The page's copy of the token, for pictures and downloads, and by which windows notice a sign-in elsewhere: so scripts
 * may read it. An empty token takes it away.
 */
export const tokenCookie = (token: string, call: AnyCall): string =>
  `access_token=${token}; Path=/; SameSite=Lax; Max-Age=${token ? restsFor / 1000 : 0}${ifSecure(call)}`

/**
 * The browser counts the days of that cookie from the sign-in, the server those of the session from its last use: whoever
 * comes every day would be signed out by the cookie. So it is given anew in time.
 */
export function isCookieOld({ database, caller, request }: AnyCall, token: string): boolean {
  const hasCookie = `; ${request.headers.get('cookie')};`.includes(`; access_token=${token};`)
  return (
    hasCookie &&
    database
      .prepare('SELECT 1 FROM sessions WHERE id = ? AND created_at < ?')
      .get(caller.sessionId ?? 0, Date.now() - restsFor / 3) !== undefined
  )
}

/** The end of a cookie: over https it never goes out in clear. */
export const ifSecure = ({ request, runtime }: AnyCall): string => {
  const isForwarded = runtime.settings.isBehindProxy && request.headers.get('x-forwarded-proto') === 'https'
  return isForwarded || request.url.startsWith('https:') ? '; Secure' : ''
}
