/**
 * Bounds work whose length others decide, such as a filter that somebody has stored. Whatever walks through letters and
 * items says so with `spend`; whoever lets it run says with `withinEffort` how much that may be. Without a bound nothing
 * is refused.
 *
 * Only for work that waits for nothing in between: the count belongs to the thread.
 */
import { TavrikError } from '../errors/errors'

/** One takes about 100 nanoseconds. */
let stepsLeft = Number.POSITIVE_INFINITY
let stepsTaken = 0

/** Whoever asks for that much themselves is told so. */
export class TooMuchEffort extends TavrikError {
  constructor() {
    super('API_LIMIT_EXCEEDED', 'This asks for too much at once')
  }
}

export function spend(steps: number): void {
  stepsTaken += steps
  stepsLeft -= steps
  if (stepsLeft < 0) throw new TooMuchEffort()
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

/** For work in many small pieces, such as what is asked of each entry. Whoever begins anew gives it its steps again. */
export class Allowance {
  #stepsLeft = Number.POSITIVE_INFINITY

  renew(steps: number): void {
    this.#stepsLeft = steps
  }
  /** The same function, whose calls take from the allowance. */
  bind<Asked, Answer>(ask: (asked: Asked) => Answer): typeof ask {
    return asked => {
      const around = stepsLeft
      stepsLeft = this.#stepsLeft
      try {
        return ask(asked)
      } finally {
        this.#stepsLeft = stepsLeft
        stepsLeft = around
      }
    }
  }
}
