/** Keys that work once: the links in mails, and the code that `npm start` prints. */
import { TavrikError } from '#shared/errors/errors'
import type { Database } from '../runtime'
import { recordsByToken } from './tokens'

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
/** Those that ran out stay for a while, so that whoever comes late learns why. */
const keys = recordsByToken<{ opens: KeyKind; subjectId: number }>('keys', 30 * day)

/** `subjectId` names the person, the address or the registration that it is for. */
export const issueKey = (database: Database, opens: KeyKind, subjectId: number): string =>
  keys.add(database, { opens, subjectId }, kinds[opens])

function getKey(database: Database, opens: KeyKind, token: string) {
  const key = keys.find(database, token, 0)
  if (key?.opens !== opens) throw new TavrikError('HASH_INVALID')
  if (key.expires_at <= Date.now()) throw new TavrikError('TIMESTAMP_INVALID')
  return key
}
/** Tells what the key is for, or refuses it. */
export const checkKey = (database: Database, opens: KeyKind, token: string): number =>
  getKey(database, opens, token).subjectId

/** Tells what the key is for, if it still opens anything. */
export function findKey(database: Database, opens: KeyKind, token: string): number | undefined {
  const key = keys.find(database, token)
  return key?.opens === opens ? key.subjectId : undefined
}

/** Tells what the key is for, and takes it away. */
export function takeKey(database: Database, opens: KeyKind, token: string): number {
  const key = getKey(database, opens, token)
  keys.remove(database, key)
  return key.subjectId
}

export const withdrawKeys = (database: Database, opens: KeyKind, subjectId: number) =>
  database.prepare('DELETE FROM keys WHERE opens = ? AND subjectId = ?').run(opens, subjectId)
