/** A challenge holds for a while, bears a few wrong answers, and lets one submission through. */
import { randomInt, randomUUID } from 'node:crypto'
import type { CaptchaChallenge } from '#contract/captcha'
import type { Database } from '../runtime'
import { digits, drawCaptcha } from './picture'

const holdsFor = 60 * 60_000
const maxAttempts = 5

export async function makeChallenge(database: Database): Promise<CaptchaChallenge> {
  const key = randomUUID()
  const now = Date.now()
  const solution = Array.from({ length: 6 }, () => digits[randomInt(digits.length)]).join('')
  database.prepare('DELETE FROM captchas WHERE expires_at < ?').run(now)
  database
    .prepare('INSERT INTO captchas (key, solution, attemptsLeft, expires_at) VALUES (?, ?, ?, ?)')
    .run(key, solution, maxAttempts, now + holdsFor)
  return { key, html: await drawCaptcha(solution) }
}

/** Not inside a write: its refusal would give the attempt back. */
export function trySolution(database: Database, key: string, typed: string): 'right' | 'wrong' | 'over' {
  const challenge = database
    .prepare('SELECT solution FROM captchas WHERE key = ? AND attemptsLeft > 0 AND expires_at > ?')
    .get(key, Date.now())
  if (!challenge) return 'over'
  // No picture has a 1, and a tilted 7 looks like one.
  if (challenge.solution === typed.replace(/\s/g, '').replaceAll('1', '7')) return 'right'
  database.prepare('UPDATE captchas SET attemptsLeft = attemptsLeft - 1 WHERE key = ?').run(key)
  return 'wrong'
}

/** Inside the write that it lets through, so that it still holds when that fails. False where another was quicker. */
export const useUp = (database: Database, key: string): boolean =>
  database.prepare('DELETE FROM captchas WHERE key = ?').run(key).changes > 0
