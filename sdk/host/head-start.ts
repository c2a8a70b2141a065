/**
 * At first, connection and processor belong to the screen that is opening: what nobody has asked for waits until the pages
 * have had all answers for a moment, which is longer where everything is slow. Not for ever, since some always ask.
 */
import { delay, once } from 'es-toolkit'

/** In milliseconds. */
const shortest = 1500
const longest = 10_000
const shortestRest = 500
const pause = 100
/** What is answered sooner stood on this device, and says nothing about the first screen. */
const atOnce = 20
/** In milliseconds: a screen asks its next question soon after an answer; a copy waits for screens no longer than this. */
const rest = 100
const longestCourtesy = 1000

export function makeHeadStart(ended: AbortSignal) {
  let unanswered = 0
  let lastAnswer = 0
  let answeredAt = 0

  return {
    async answering<T>(answer: Promise<T>): Promise<T> {
      unanswered++
      const asked = performance.now()
      try {
        return await answer
      } finally {
        unanswered--
        const now = performance.now()
        answeredAt = now
        if (now - asked > atOnce) lastAnswer = now
      }
    },
    async letPagesGoFirst() {
      const begin = performance.now()
      const isBusy = () => unanswered > 0 || performance.now() - answeredAt < rest
      while (!ended.aborted && isBusy() && performance.now() - begin < longestCourtesy) await delay(25)
    },
    afterHeadStart: once(async () => {
      const begin = performance.now()
      const needsRest = () => performance.now() - lastAnswer < Math.max(shortestRest, (lastAnswer - begin) / 2)
      await delay(shortest)
      while (!ended.aborted && performance.now() - begin < longest && (unanswered > 0 || needsRest()))
        await delay(pause)
    }),
  }
}
