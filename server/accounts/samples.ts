/** People to try everything with, without registering. */
import { randomBytes } from 'node:crypto'
import type { Account } from '#contract/accounts'
import type { Database, Runtime } from '../runtime'
import { issueKey } from './keys'
import { hashPassword } from './passwords'
import { addPerson, readAccount } from './people'

const sampleNames = {
  mara: 'Mara Lindqvist',
  jonas: 'Jonas Weber',
  amira: 'Amira Haddad',
  tomasz: 'Tomasz Zieliński',
  chiara: 'Chiara Romano',
  kenji: 'Kenji Sato',
} as const
export type SampleName = keyof typeof sampleNames

/** Made at first use, and at first without a password: then nobody gets in by one. */
export function makeSample(database: Database, name: SampleName): number {
  const known = findSample(database, name)
  if (known !== undefined) return known
  const now = new Date().toISOString()
  const id = addPerson(database, { fullname: sampleNames[name], email: `${name}@example.org` }, now)
  database
    .prepare('UPDATE users SET appTypes = ?, isSuperAdmin = ?, isSample = ?, registered_at = ? WHERE id = ?')
    .run('["base"]', Number(name === 'mara'), numberOf(name), now, id)
  database.prepare('UPDATE OR IGNORE emails SET isVerified = 1 WHERE userId = ?').run(id)
  return id
}

/**
 * By this they are found again: names and addresses can be changed, and borne by others. Users have 0, and the account
 * of the system -1.
 */
const numberOf = (name: SampleName) => Object.keys(sampleNames).indexOf(name) + 1
const findSample = (database: Database, name: SampleName) =>
  (
    database.prepare('SELECT id FROM users WHERE isSample = ? AND deprecated_at IS NULL').get(numberOf(name)) as
      | { id: number }
      | undefined
  )?.id

export interface SampleOffer {
  username: string
  /** Only when it was just made: afterwards nobody knows it but who read it then. */
  password?: string
  /** The address that signs in, once. */
  path: string
}

/** For whoever tries the server on their own machine. The password is a random one for each data folder. */
export async function offerSample({ database, settings }: Runtime): Promise<SampleOffer | undefined> {
  const isInUse =
    findSample(database, 'mara') === undefined &&
    database.prepare('SELECT 1 FROM users WHERE registered_at IS NOT NULL').get()
  if (settings.isOpen || isInUse) return undefined
  const userId = makeSample(database, 'mara')
  const isNew = !database.prepare('SELECT 1 FROM credentials WHERE userId = ? AND password IS NOT NULL').get(userId)
  const password = randomBytes(9).toString('base64url').concat('1a')
  if (isNew) {
    const hashed = await hashPassword(password)
    database
      .prepare(
        'INSERT INTO credentials (userId, password) VALUES (?, ?) ON CONFLICT DO UPDATE SET password = excluded.password',
      )
      .run(userId, hashed)
  }
  const { username } = readAccount(database, userId) as Account
  return { username, ...(isNew && { password }), path: `/api/v1/auth/login/${issueKey(database, 'session', userId)}` }
}
