/** People to try everything with, without registering. */
import type { Database } from '../runtime'
import { addPerson, findByName } from './people'

const names: Record<string, string> = {
  mara: 'Mara Lindqvist',
  jonas: 'Jonas Weber',
  amira: 'Amira Haddad',
  tomasz: 'Tomasz Zieliński',
  chiara: 'Chiara Romano',
  kenji: 'Kenji Sato',
}
export type SampleName = 'mara' | 'jonas' | 'amira' | 'tomasz' | 'chiara' | 'kenji'
export const sampleNames = Object.keys(names) as SampleName[]

/** Made at first use. Without a password nobody gets in by one. */
export function findSample(database: Database, username: SampleName): number {
  const known = findByName(database, username)
  if (known) return known
  const now = new Date().toISOString()
  const email = `${username}@example.org`
  const isSuperAdmin = username === 'mara'
  return addPerson(
    database,
    { username, fullname: names[username] as string, email, isVerified: true, appType: 'base', isSuperAdmin, isSample: true, registered_at: now },
    now,
  )
}
