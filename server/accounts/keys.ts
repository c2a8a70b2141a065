/** Keys that work once: the links in mails, and the code that `npm start` prints. */
import { TavrikError } from '#shared/errors/errors'
import type { Database } from '../runtime'
import { makeToken, readToken } from './tokens'

const hour = 3_600_000
const day = 86_400_000
/** What each opens, and for how long. */
const kinds = {
  session: hour,
  password: 2 * hour,
  email: 7 * day,
  registration: 7 * day,
  registrant: 7 * day,
  invitation: 30 * day,
  acquisition: 7 * day,
} as const
export type KeyKind = keyof typeof kinds

/** `subjectId` names the person, the address or the registration that it is for. */
export function issueKey(database: Database, opens: KeyKind, subjectId: number): string {
  const { name, token, hash } = makeToken()
  const now = Date.now()
  // Those that ran out stay for a while, so that whoever comes late learns why.
  database.prepare('DELETE FROM keys WHERE expires_at < ?').run(now - 30 * day)
  database
    .prepare('INSERT INTO keys (name, hash, opens, subjectId, expires_at) VALUES (?, ?, ?, ?, ?)')
    .run(name, hash, opens, subjectId, now + kinds[opens])
  return token
}

/** Also one that ran out. */
function readKey(database: Database, opens: KeyKind, token: string) {
  const { name, fits } = readToken(token)
  const key = database.prepare('SELECT * FROM keys WHERE name = ? AND opens = ?').get(name, opens) as
    | { hash: string; subjectId: number; expires_at: number }
    | undefined
  return key && fits(key.hash) ? key : undefined
}

/** Tells what the key is for, or refuses it. */
export function checkKey(database: Database, opens: KeyKind, token: string): number {
  const key = readKey(database, opens, token)
  if (!key) throw new TavrikError('HASH_INVALID')
  if (key.expires_at <= Date.now()) throw new TavrikError('TIMESTAMP_INVALID')
  return key.subjectId
}

/** Tells what the key is for, if it still opens anything. */
export function findKey(database: Database, opens: KeyKind, token: string): number | undefined {
  const key = readKey(database, opens, token)
  return key && key.expires_at > Date.now() ? key.subjectId : undefined
}

/** Tells what the key is for, and takes it away. */
export function takeKey(database: Database, opens: KeyKind, token: string): number {
  const subjectId = checkKey(database, opens, token)
  database.prepare('DELETE FROM keys WHERE name = ?').run(readToken(token).name)
  return subjectId
}

export const withdrawKeys = (database: Database, opens: KeyKind, subjectId: number) =>
  database.prepare('DELETE FROM keys WHERE opens = ? AND subjectId = ?').run(opens, subjectId)
