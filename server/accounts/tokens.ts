/**
 * Random texts that let somebody in: sessions, links in mails, sign-in codes. Each is `<name>.<secret>`: the name finds
 * the record, and the record holds only the secret's hash.
 */
import { createHash, randomBytes, timingSafeEqual } from 'node:crypto'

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
