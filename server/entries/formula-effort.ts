/**
 * How much one change may set in motion. Anybody can let formulas rest on entries that others change: they must not hold
 * these others up.
 */
import { countEffort, spend, TooMuchEffort, withinEffort } from '#shared/utils/effort'
import type { Formula } from '../elements/formulas'
import { log } from '../log'

/** A fifth of a second, and more for whoever changes many entries themselves. */
const maxSteps = (changed: number) => 2_000_000 + 200 * changed
const restsFor = 60 * 60_000
/** Lists whose formulas take too long, until when they rest. */
const resting = new Map<number, number>()

type OfList = { element: Pick<Formula['element'], 'listId'> }

/** Lists that have rested. Until somebody works them out, their values are those of before. */
export function takeRested(): number[] {
  const rested = [...resting].flatMap(([listId, until]) => (until <= Date.now() ? listId : []))
  for (const listId of rested) resting.delete(listId)
  return rested
}

export class Effort {
  readonly #ofLists = new Map<number, number>()

  isResting({ element }: OfList): boolean {
    return (resting.get(element.listId) ?? 0) > Date.now()
  }
  /** Counts what the work takes, letters and items included, for the list of the formula. */
  of<T>({ element: { listId } }: OfList, work: () => T): T {
    return countEffort(work, steps => this.#ofLists.set(listId, (this.#ofLists.get(listId) ?? 0) + steps))
  }
  spend(formula: OfList, steps: number): void {
    this.of(formula, () => spend(steps))
  }
  /** Lets as many lists rest as are named, of those that took longest. */
  rest(most: number, spared: ReadonlySet<number>): void {
    const lists = [...this.#ofLists].filter(([listId]) => !spared.has(listId))
    const longest = lists.sort(([, steps], [, others]) => others - steps).slice(0, most)
    for (const [listId] of longest) resting.set(listId, Date.now() + restsFor)
  }
}

const none: ReadonlySet<number> = new Set()

/**
 * Those that rest keep the values that they had, and are worked out afterwards. `own`: the lists that were changed, whose
 * formulas do not rest for what strangers have made of their entries.
 */
export function withinBounds(changed: number, own: ReadonlySet<number>, work: (effort: Effort) => void): void {
  const attempts = [
    { most: 1, spared: none },
    { most: 10, spared: own },
    { most: Number.POSITIVE_INFINITY, spared: own },
    { most: Number.POSITIVE_INFINITY, spared: none },
  ]
  for (const [index, { most, spared }] of attempts.entries()) {
    const effort = new Effort()
    try {
      // All attempts together take less than twice as long as the first one.
      withinEffort(maxSteps(changed) / 2 ** index, () => work(effort))
      return
    } catch (error) {
      if (!(error instanceof TooMuchEffort)) throw error
      log('Formulas that take too long', error)
      effort.rest(most, spared)
    }
  }
}
