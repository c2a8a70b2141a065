/** The second factor: codes of an authenticator app, and backup codes for the day when the phone is gone. */
import { renderSVG } from 'uqr'
import type { User } from '#contract/users'
import { TavrikError } from '#shared/errors/errors'
import type { Database } from '../runtime'
import { findStep, randomBase32 } from './one-time-codes'
import { hashOf } from './tokens'

const offerHolds = 15 * 60_000

/** A secret for the app, which counts once a code has shown that the app has it. */
export function offerSecret(database: Database, { id, username }: User): { secret: string; qrcode: string } {
  const secret = randomBase32(32)
  database
    .prepare(
      'INSERT INTO credentials (userId, offeredSecret, offered_at) VALUES (?, ?, ?) ON CONFLICT DO UPDATE SET offeredSecret = ?2, offered_at = ?3',
    )
    .run(id, secret, Date.now())
  const address = `otpauth://totp/Tavrik:${encodeURIComponent(username)}?secret=${secret}&issuer=Tavrik`
  return { secret, qrcode: `data:image/svg+xml,${encodeURIComponent(renderSVG(address))}` }
}

/** Switches it on, and returns the backup codes, which nobody sees again. */
export function acceptSecret(database: Database, userId: number, code: string): string[] {
  const { twoFactorSecret, offeredSecret, offered_at } = credentialsOf(database, userId)
  // Else a known password would be enough to put another telephone in place of the first.
  if (twoFactorSecret) throw new TavrikError('NOT_ELIGIBLE')
  if (!offeredSecret || offered_at < Date.now() - offerHolds) throw new TavrikError('TWO_FA_SECRET_EXPIRED')
  const step = findStep(offeredSecret, code, Date.now(), 0)
  if (!step) throw new TavrikError('TWO_FA_INVALID_TOKEN')
  database
    .prepare(
      'UPDATE credentials SET twoFactorSecret = offeredSecret, offeredSecret = NULL, lastStep = ? WHERE userId = ?',
    )
    .run(step, userId)
  const codes = Array.from({ length: 10 }, () => randomBase32(16).replace(/.{4}(?=.)/g, '$&-'))
  const keep = database.prepare('INSERT INTO backupCodes (userId, hash) VALUES (?, ?)')
  for (const backupCode of codes) keep.run(userId, hashOf(withoutDashes(backupCode)))
  return codes
}

/** Each code lets in once. */
export function takeCode(database: Database, userId: number, code: string): void {
  const { twoFactorSecret, lastStep } = credentialsOf(database, userId)
  const step = twoFactorSecret && findStep(twoFactorSecret, code, Date.now(), lastStep)
  if (step) database.prepare('UPDATE credentials SET lastStep = ? WHERE userId = ?').run(step, userId)
  else if (
    !database.prepare('DELETE FROM backupCodes WHERE userId = ? AND hash = ?').run(userId, hashOf(withoutDashes(code)))
      .changes
  ) {
    throw new TavrikError('TWO_FA_INVALID_TOKEN')
  }
}

export function removeSecondFactor(database: Database, userId: number): void {
  database.prepare('UPDATE credentials SET twoFactorSecret = NULL WHERE userId = ?').run(userId)
  database.prepare('DELETE FROM backupCodes WHERE userId = ?').run(userId)
}

const withoutDashes = (code: string) => code.replace(/[\s-]/g, '').toUpperCase()

interface Credentials {
  twoFactorSecret: string | null
  lastStep: number
  offeredSecret: string | null
  offered_at: number
}
const credentialsOf = (database: Database, userId: number) =>
  database.prepare('SELECT * FROM credentials WHERE userId = ?').get(userId) as unknown as Credentials
