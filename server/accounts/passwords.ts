/** Passwords: what may be one, and what is kept of it. */
import { randomBytes, type ScryptOptions, scrypt, scryptSync, timingSafeEqual } from 'node:crypto'
import { promisify } from 'node:util'
import { Semaphore } from 'es-toolkit'
import { TavrikError } from '#shared/errors/errors'
import { isPasswordAllowed } from '#shared/text/passwords'

const deriveKey = promisify<string, Buffer, number, ScryptOptions, Buffer>(scrypt)
/** Node.js has four threads for this, and for reading files: one stays free for those. */
const threads = new Semaphore(3)
async function derive(...asked: Parameters<typeof deriveKey>): Promise<Buffer> {
  await threads.acquire()
  return deriveKey(...asked).finally(() => threads.release())
}

/**
 * Some 100 ms and 32 MB: what an interactive sign-in can take. A hash keeps what it was made with, so this may rise
 * without locking anybody out.
 */
const cost = { N: 2 ** 15, r: 8, p: 1 }
const memory = { maxmem: 2 ** 27 }

export async function hashPassword(password: string): Promise<string> {
  const salt = randomBytes(16)
  return written(salt, await derive(password, salt, 32, { ...cost, ...memory }))
}
/** For actions, which wait for nothing. Everybody else waits meanwhile: only for what is seldom done. */
export function hashPasswordAtOnce(password: string): string {
  const salt = randomBytes(16)
  return written(salt, scryptSync(password, salt, 32, { ...cost, ...memory }))
}
const written = (salt: Buffer, hash: Buffer) =>
  ['scrypt', cost.N, cost.r, cost.p, salt.toString('base64url'), hash.toString('base64url')].join(':')
const nobodys = written(Buffer.alloc(16), Buffer.alloc(32))

/**
 * Without a stored hash the answer is no, after the same work: how long it takes does not tell whether there is an
 * account.
 */
export async function isPasswordRight(password: string, stored: string | null | undefined): Promise<boolean> {
  const [, N, r, p, salt = '', hash = ''] = (stored ?? nobodys).split(':')
  const expected = Buffer.from(hash, 'base64url')
  const given = await derive(password, Buffer.from(salt, 'base64url'), expected.length, {
    N: Number(N),
    r: Number(r),
    p: Number(p),
    ...memory,
  })
  return timingSafeEqual(given, expected) && stored != null
}

/** Words that people put digits behind, and the runs of keys under their fingers. */
const commonBeginnings = new Set(
  `a aa aaa ab abc abcd abcde abcdef admin administrator asd asdf asdfg asdfgh asdfghjkl azerty baseball changeme charlie computer dragon
  football geheim guest hallo hello iloveyou letmein login master monkey p pass passw0rd passwort password princess q qazwsx qwe qwer
  qwert qwertz qwerty qwertyuiop qwertzuiop root schatz secret shadow start starwars summer sunshine superman tavrik test tester
  trustno welcome willkommen winter x zaq zxc zxcvbn zxcvbnm`.split(/\s+/),
)
const commonRuns = new Set([
  '1q2w3e4r',
  '1q2w3e4r5t',
  'q1w2e3r4',
  '1qaz2wsx',
  '1qaz2wsx3edc',
  'zaq12wsx',
  'a1b2c3d4',
  '123qweasd',
  '1234qwer',
  '12345qwert',
  '123abc',
])

export function checkNewPassword(password: string): void {
  if (!isPasswordAllowed(password)) throw new TavrikError('PASSWORD_CHECK_FAILED')
  const plain = password.toLowerCase()
  if (commonRuns.has(plain) || commonBeginnings.has(plain.replace(/(?<![\d\W_])[\d\W_]+$/, '')))
    throw new TavrikError('PASSWORD_BLACKLISTED')
}
