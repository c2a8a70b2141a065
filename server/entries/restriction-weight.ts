import type { Database } from '../runtime'
import { heldLists } from './held-lists'
import { countTerms } from './restriction-tests'

/** Nobody says with more of them what another one may see. Below that all lists are read soon enough. */
const usualTerms = 20
const lettersPerStep = 32
/** About a tenth of a second, each time that somebody looks at the list. */
const maxSteps = 2_000_000

interface Weight {
  changedAt: string | null
  steps: number
}
const weights = new WeakMap<Database, Map<number, Weight>>()

/** What one term takes that is asked of all entries. */
function weigh(database: Database, listId: number): number {
  const known = weights.get(database) ?? new Map<number, Weight>()
  weights.set(database, known)
  const changedAt = heldLists(database).rows.findChangeTime(listId)
  const weight = known.get(listId)
  if (weight && weight.changedAt === changedAt) return weight.steps
  const { entries, letters } = database
    .prepare('SELECT count(*) AS entries, total(octet_length(fields)) AS letters FROM entries WHERE listId = ?')
    .get(listId) as { entries: number; letters: number }
  const steps = entries + letters / lettersPerStep
  known.set(listId, { changedAt, steps })
  return steps
}

/**
 * Whether a filter that says what somebody sees of a list takes so long that it holds up them and everybody else. They
 * did not write it, and may not even know the list: anybody can share one with them.
 */
export function isTooHeavy(database: Database, listId: number, filter: object): boolean {
  const terms = countTerms(filter)
  return terms > usualTerms && terms * weigh(database, listId) > maxSteps
}
