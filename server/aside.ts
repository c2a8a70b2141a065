/**
 * Runs what one person has stored because of what another one does: filters that follow a list, formulas, references,
 * automations, reminders.
 *
 * Always true: the other one's request neither fails of it nor waits long for it. What fits the bounds is done at once,
 * so that their answer holds it; whoever calls says what becomes of the rest.
 */
import { countEffort, TooMuchEffort, withinEffort } from '#shared/utils/effort'
import { forgetReads } from './core/remembered'
import { heldLists } from './entries/held-lists'
import { log } from './log'
import type { Database } from './runtime'

/** `tooMuch`: it is sound, and may be done later. */
export type Outcome<T> = { result: T } | { failure: 'broken' | 'tooMuch' }

/** About a twentieth of a second in each minute. */
const stepsPerMinute = 500_000
/** Besides, for each record that the other one has changed themselves. */
const stepsPerChange = 200
const minuteMs = 60_000
const maxKnown = 10_000

interface Account {
  stepsLeft: number
  endsAt: number
}
const accounts = new Map<string, Account>()
function openAccount(whose: string): Account {
  const known = accounts.get(whose)
  if (known && known.endsAt > performance.now()) return known
  const account = { stepsLeft: stepsPerMinute, endsAt: performance.now() + minuteMs }
  if (accounts.size >= maxKnown) accounts.clear()
  accounts.set(whose, account)
  return account
}

interface Aside {
  /** For the log. */
  about: string
  /** What has bounds of its own, such as all filters by which one person follows one list. */
  whose: string
  /** How much the other one has changed. */
  changes?: number
  /** In which the work writes: when it fails, nothing of it is left. All that was changed before is saved there. */
  writesTo?: Database
}

/** The work waits for nothing. What it changes in memory, besides entries and remembered reads, it takes back itself. */
export function runAside<T>({ about, whose, changes = 0, writesTo: database }: Aside, work: () => T): Outcome<T> {
  const account = openAccount(`${about} ${whose}`)
  if (account.stepsLeft <= 0) return { failure: 'tooMuch' }
  account.stepsLeft += stepsPerChange * changes
  const count = (steps: number) => {
    account.stepsLeft -= steps
  }
  database?.prepare('SAVEPOINT aside').run()
  try {
    const result = withinEffort(account.stepsLeft, () => countEffort(work, count))
    database?.prepare('RELEASE aside').run()
    return { result }
  } catch (error) {
    // A full disk ends the whole transaction: then nothing is sound any more.
    if (database && !database.isTransaction) throw error
    if (database) {
      database.exec('ROLLBACK TO aside; RELEASE aside')
      forgetReads(database)
      heldLists(database).takeBack()
    }
    log(about, error)
    return { failure: error instanceof TooMuchEffort ? 'tooMuch' : 'broken' }
  }
}

/** For what may be left out when it fails. */
export function findAside<T>(aside: Aside, work: () => T, otherwise: T): T {
  const outcome = runAside(aside, work)
  return 'result' in outcome ? outcome.result : otherwise
}
