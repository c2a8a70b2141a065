/**
 * Bounds work whose length others decide, such as a filter that somebody has stored. Whatever walks through letters and
 * items says so with `spend`; whoever lets it run says with `withinEffort` how much that may be. Without a bound nothing
 * is counted.
 *
 * Only for work that waits for nothing in between: the count belongs to the thread.
 */

/** One takes about 100 nanoseconds. */
let stepsLeft = Number.POSITIVE_INFINITY
let stepsTaken = 0

export class TooMuchEffort extends Error {
  override name = 'TooMuchEffort'
}

export function spend(steps: number): void {
  stepsTaken += steps
  stepsLeft -= steps
  if (stepsLeft < 0) throw new TooMuchEffort('This takes too many steps')
}

const lettersPerStep = 32
/** Of a text that is compared, copied or written. */
export const spendLetters = (text: string): void => spend(1 + text.length / lettersPerStep)

/** Throws `TooMuchEffort` as soon as the work exceeds its steps. They are its own: work around it goes on with the rest of its. */
export function withinEffort<T>(steps: number, work: () => T): T {
  const around = stepsLeft
  stepsLeft = steps
  try {
    return work()
  } finally {
    stepsLeft = around
  }
}

/** Tells how many steps the work took, also when it fails. */
export function countEffort<T>(work: () => T, count: (steps: number) => void): T {
  const before = stepsTaken
  try {
    return work()
  } finally {
    count(stepsTaken - before)
  }
}
