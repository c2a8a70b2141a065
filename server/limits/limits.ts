/**
 * How often something may be done, by one person or from one network. Each count drains evenly, and lies in the
 * database: a restart gives nobody new attempts.
 */
import { maxImportedPeople } from '#contract/people'
import { TavrikError } from '#shared/errors/errors'
import { hashOf } from '../accounts/tokens'
import { SetupError } from '../log'
import { defineService } from '../service'
import { defineSetup } from '../setup'

/** By one request. Whoever is answered with so many has to wait for some seconds. */
export const maxCopiedEntries = 20_000

/**
 * A whole office comes from one network address. So many of its people may register, ask for a new password, or mistype
 * theirs, within a short time.
 */
const usualPeoplePerNetwork = 100

const minute = 60_000
/** `isOfNetwork`: as many as there may be people behind one address. */
const kinds = {
  signInToAccount: { most: 10, drainsIn: 15 * minute },
  codeOfAccount: { most: 10, drainsIn: 15 * minute },
  signInFromNetwork: { most: usualPeoplePerNetwork, drainsIn: 15 * minute, isOfNetwork: true },
  /** By each sender alone: else a stranger's mails would keep the team's invitation away. */
  mailToAddress: { most: 5, drainsIn: 60 * minute },
  mailFromPerson: { most: 200, drainsIn: 24 * 60 * minute },
  /** A company moves in as a whole, and its administrators go on inviting single people. */
  mailFromImport: { most: maxImportedPeople, drainsIn: 24 * 60 * minute },
  mailFromNetwork: { most: usualPeoplePerNetwork, drainsIn: 60 * minute, isOfNetwork: true },
  protectList: { most: 30, drainsIn: 15 * minute },
  /** Automations that others have set off: they could multiply. */
  chainedRun: { most: 10_000, drainsIn: 60 * minute },
  /** Each goes through all that is kept. */
  personalData: { most: 20, drainsIn: 60 * minute },
  /** To one list, by whoever knows its address. */
  mailToList: { most: 100, drainsIn: 10 * minute },
  /** In megabytes, for one list: they count as files of the member whom the address names. */
  filesByMail: { most: 1000, drainsIn: 24 * 60 * minute },
  /** Setups and tours have about twenty each. */
  onboardingEvent: { most: 300, drainsIn: 60 * minute },
  /** Entries in a list that is open to them by a form alone. */
  formsOfPerson: { most: 100, drainsIn: 10 * minute },
  writeAsGuest: { most: usualPeoplePerNetwork, drainsIn: 10 * minute, isOfNetwork: true },
} as const satisfies Record<string, { most: number; drainsIn: number; isOfNetwork?: true }>
export type LimitKind = keyof typeof kinds
const maxDrainMs = Math.max(...Object.values(kinds).map(({ drainsIn }) => drainsIn))

export interface Limits {
  /** Counts once more, or so much; refuses with API_LIMIT_EXCEEDED when that is too often. */
  count(kind: LimitKind, who: string, amount?: number): void
  /** Refuses at once what would come to an end in the middle. */
  check(kind: LimitKind, who: string, amount: number): void
  /** What `count` would refuse with now. */
  findRefusal(kind: LimitKind, who: string): TavrikError | undefined
  /** Takes one back that turned out to be harmless. */
  giveBack(kind: LimitKind, who: string): void
}

/** Says when there is room for as many. */
function refusal(excess: number, { most, drainsIn }: { most: number; drainsIn: number }): TavrikError {
  const seconds = Math.max(1, Math.ceil(((excess / most) * drainsIn) / 1000))
  return new TavrikError('API_LIMIT_EXCEEDED', `Too often. Ask again in ${seconds} seconds`, undefined, [
    { retryAfter: String(seconds) },
  ])
}

const openSetup = defineSetup('people_per_network')
function readPeoplePerNetwork(folder: string): number {
  const written = openSetup(folder)('people_per_network') ?? String(usualPeoplePerNetwork)
  const people = /^\d+$/.test(written) ? Number(written) : 0
  if (people < 1)
    throw new SetupError('TAVRIK_PEOPLE_PER_NETWORK, or "people_per_network" in settings.json, is a number of people')
  return people
}

export const limits = defineService(({ database, folder }): Limits => {
  const peoplePerNetwork = readPeoplePerNetwork(folder)
  const boundOf = (kind: LimitKind) => ({
    ...kinds[kind],
    ...('isOfNetwork' in kinds[kind] && { most: peoplePerNetwork }),
  })
  // Hashed, because people type passwords where their name belongs.
  const keyOf = (who: string) => hashOf(who.trim().toLowerCase())

  function levelOf(kind: LimitKind, key: string, now: number): number {
    const row = database.prepare('SELECT level, counted_at FROM limits WHERE kind = ? AND who = ?').get(kind, key) as
      | { level: number; counted_at: number }
      | undefined
    const { most, drainsIn } = boundOf(kind)
    // A clock that was set back must not shut people out until it has caught up.
    if (!row || row.counted_at > now) return 0
    return Math.max(0, row.level - ((now - row.counted_at) / drainsIn) * most)
  }
  function keep(kind: LimitKind, key: string, level: number, now: number): void {
    database.prepare('DELETE FROM limits WHERE counted_at < ?').run(now - maxDrainMs)
    database
      .prepare('INSERT OR REPLACE INTO limits (kind, who, level, counted_at) VALUES (?, ?, ?, ?)')
      .run(kind, key, level, now)
  }

  function findRefusal(kind: LimitKind, who: string, amount = 1): TavrikError | undefined {
    const bound = boundOf(kind)
    const excess = levelOf(kind, keyOf(who), Date.now()) + amount - bound.most
    return excess > 0 ? refusal(excess, bound) : undefined
  }

  return {
    findRefusal,
    check(kind, who, amount) {
      const refused = findRefusal(kind, who, amount)
      if (refused) throw refused
    },
    count(kind, who, amount = 1) {
      const refused = findRefusal(kind, who, amount)
      if (refused) throw refused
      const key = keyOf(who)
      const now = Date.now()
      keep(kind, key, levelOf(kind, key, now) + amount, now)
    },
    giveBack(kind, who) {
      const key = keyOf(who)
      const now = Date.now()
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
