/**
 * How often something may be done, by one person or from one network. Each count drains evenly, and lies in the
 * database:
 * a restart gives nobody new attempts.
 */
import { TavrikError } from '#shared/errors/errors'
import { hashOf } from '../accounts/tokens'
import { defineService } from '../service'

/** Entries that are copied are written together, which takes seconds for so many, and nobody is answered meanwhile. */
export const mostCopiedAtOnce = 20_000

const minute = 60_000
const kinds = {
  signInToAccount: { most: 10, drainsIn: 15 * minute },
  codeOfAccount: { most: 10, drainsIn: 15 * minute },
  signInFromNetwork: { most: 60, drainsIn: 15 * minute },
  /** By each sender alone: else a stranger's mails would keep the team's invitation away. */
  mailToAddress: { most: 5, drainsIn: 60 * minute },
  mailFromPerson: { most: 200, drainsIn: 24 * 60 * minute },
  mailFromNetwork: { most: 30, drainsIn: 60 * minute },
  protectList: { most: 30, drainsIn: 15 * minute },
  /** Automations that others have set off: they could multiply. */
  chainedRun: { most: 10_000, drainsIn: 60 * minute },
  /** Each goes through all that is kept. */
  personalData: { most: 20, drainsIn: 60 * minute },
  /** Setups and tours have about twenty each. */
  onboardingEvent: { most: 300, drainsIn: 60 * minute },
  writeAsGuest: { most: 100, drainsIn: 10 * minute },
} as const
export type LimitKind = keyof typeof kinds
const longest = Math.max(...Object.values(kinds).map(({ drainsIn }) => drainsIn))

export interface Limits {
  /** Counts once more; refuses with API_LIMIT_EXCEEDED when that is too often. */
  count(kind: LimitKind, who: string): void
  /** Refuses at once what would come to an end in the middle. */
  check(kind: LimitKind, who: string, amount: number): void
  /** Takes one back that turned out to be harmless. */
  giveBack(kind: LimitKind, who: string): void
}

export const limits = defineService(({ database }): Limits => {
  // Hashed, because people type passwords where their name belongs.
  const keyOf = (who: string) => hashOf(who.trim().toLowerCase())

  function levelOf(kind: LimitKind, key: string, now: number): number {
    const row = database.prepare('SELECT level, counted_at FROM limits WHERE kind = ? AND who = ?').get(kind, key) as
      | { level: number; counted_at: number }
      | undefined
    const { most, drainsIn } = kinds[kind]
    // A clock that was set back must not shut people out until it has caught up.
    if (!row || row.counted_at > now) return 0
    return Math.max(0, row.level - ((now - row.counted_at) / drainsIn) * most)
  }
  function keep(kind: LimitKind, key: string, level: number, now: number): void {
    database.prepare('DELETE FROM limits WHERE counted_at < ?').run(now - longest)
    database
      .prepare('INSERT OR REPLACE INTO limits (kind, who, level, counted_at) VALUES (?, ?, ?, ?)')
      .run(kind, key, level, now)
  }

  return {
    check(kind, who, amount) {
      if (levelOf(kind, keyOf(who), Date.now()) + amount > kinds[kind].most) throw new TavrikError('API_LIMIT_EXCEEDED')
    },
    count(kind, who) {
      const [key, now] = [keyOf(who), Date.now()]
      const level = levelOf(kind, key, now) + 1
      if (level > kinds[kind].most) throw new TavrikError('API_LIMIT_EXCEEDED')
      keep(kind, key, level, now)
    },
    giveBack(kind, who) {
      const [key, now] = [keyOf(who), Date.now()]
      keep(kind, key, Math.max(0, levelOf(kind, key, now) - 1), now)
    },
  }
})

/** Whom to count together: a household has 2^64 addresses of the newer kind, which its first four groups name. */
export function networkOf(address: string): string {
  const plain = address.replace(/^::ffff:/, '')
  if (!plain.includes(':')) return plain
  const [front = '', back] = plain.split('::').map(part => (part ? part.split(':') : []))
  const gap = back ? Array(8 - front.length - back.length).fill('0') : []
  return [...front, ...gap, ...(back ?? [])].slice(0, 4).join(':')
}
