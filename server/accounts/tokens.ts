/**
 * Random texts that let somebody in: sessions, links in mails, sign-in codes. Each is `<name>.<secret>`: the name finds
 * the record, and the record holds only the secret's hash.
 */
import { createHash, randomBytes, timingSafeEqual } from 'node:crypto'
import type { Database } from '../runtime'

/** Quick, and enough for what is random and long. Passwords need more. */
export const hashOf = (secret: string) => createHash('sha256').update(secret).digest('base64url')

export function makeToken(): { name: string; token: string; hash: string } {
  const name = randomBytes(9).toString('base64url')
  const secret = randomBytes(32).toString('base64url')
  return { name, token: `${name}.${secret}`, hash: hashOf(secret) }
}

export function readToken(token: string): { name: string; fits(hash: string): boolean } {
  const [name = '', secret = ''] = token.split('.')
  return { name, fits: hash => timingSafeEqual(Buffer.from(hash), Buffer.from(hashOf(secret))) }
}

interface Expiring {
  name: string
  hash: string
  expires_at: number
}

/** Records that a token finds for a while. `restsMs`: for so long those stay that ran out. */
export const recordsByToken = <Values extends object>(table: string, restsMs = 0) => ({
  add(database: Database, values: Values, lastsMs: number): string {
    const { token, ...named } = makeToken()
    const now = Date.now()
    const row = { ...values, ...named, expires_at: now + lastsMs }
    const columns = Object.keys(row)
    database.prepare(`DELETE FROM ${table} WHERE expires_at < ?`).run(now - restsMs)
    database
      .prepare(`INSERT INTO ${table} (${columns.join()}) VALUES (${columns.map(() => '?').join()})`)
      .run(...Object.values(row))
    return token
  },
  /** `since`: also one that ran out after that. */
  find(database: Database, token: string, since = Date.now()): (Values & Expiring) | undefined {
    const { name, fits } = readToken(token)
    const row = database.prepare(`SELECT * FROM ${table} WHERE name = ? AND expires_at > ?`).get(name, since)
    return row && fits(row.hash) ? row : undefined
  },
  remove: (database: Database, { name }: Expiring) =>
    void database.prepare(`DELETE FROM ${table} WHERE name = ?`).run(name),
})
