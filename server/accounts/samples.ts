/** People to try everything with, without registering. */
import { randomBytes } from 'node:crypto'
import type { Database, Runtime } from '../runtime'
import { issueKey } from './keys'
import { hashPassword } from './passwords'
import { addPerson, findByName } from './people'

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
export function findSample(database: Database, username: SampleName): number {
  const known = findByName(database, username)
  if (known !== undefined) return known
  const now = new Date().toISOString()
  const id = addPerson(database, { fullname: sampleNames[username], email: `${username}@example.org` }, now)
  database
    .prepare('UPDATE users SET username = ?, appTypes = ?, isSuperAdmin = ?, isSample = 1, registered_at = ? WHERE id = ?')
    .run(username, '["base"]', Number(username === 'mara'), now, id)
  database.prepare('UPDATE emails SET isVerified = 1 WHERE userId = ?').run(id)
  return id
}

export interface SampleOffer {
  username: string
  /** Only when it was just made: afterwards nobody knows it but who read it then. */
  password?: string
  /** The address that signs in, once. */
  path: string
}

/** For whoever starts the server on his own machine. The password is a random one for each data folder. */
export async function offerSample({ database, settings }: Runtime): Promise<SampleOffer | undefined> {
  if (settings.isOpen) return undefined
  const userId = findSample(database, 'mara')
  const isNew = !database.prepare('SELECT 1 FROM credentials WHERE userId = ? AND password IS NOT NULL').get(userId)
  const password = randomBytes(9).toString('base64url').concat('1a')
  if (isNew) {
    const hashed = await hashPassword(password)
    database.prepare('INSERT INTO credentials (userId, password) VALUES (?, ?) ON CONFLICT DO UPDATE SET password = excluded.password').run(userId, hashed)
  }
  return { username: 'mara', ...(isNew && { password }), path: `/api/v1/auth/login/${issueKey(database, 'session', userId)}` }
}
