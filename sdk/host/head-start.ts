/**
 * At first, connection and processor belong to the screen that is opening: what nobody has asked for waits until the pages
 * have had all answers for a moment, which is longer where everything is slow. Not for ever, since some always ask.
 */
import { delay, once } from 'es-toolkit'

/** In milliseconds. */
const minHeadStartMs = 1500
const maxHeadStartMs = 10_000
const minRestMs = 500
const pause = 100
/** What is answered sooner stood on this device, and says nothing about the first screen. */
const atOnce = 20
/** In milliseconds: a screen draws what it got before it asks its next question; a copy waits no longer for it than this. */
const rest = 250
const maxCourtesyMs = 1000

export function makeHeadStart(ended: AbortSignal) {
  let isScreenLoading = false
  let unanswered = 0
  let lastAnswer = 0

  return {
    /** While its files are on their way a screen asks for nothing yet. */
    noteScreen(screen: { isLoading: boolean }) {
      isScreenLoading = screen.isLoading
    },
    async answering<T>(answer: Promise<T>): Promise<T> {
      unanswered++
      const asked = performance.now()
      try {
        return await answer
      } finally {
        unanswered--
        const now = performance.now()
        if (now - asked > atOnce) lastAnswer = now
      }
    },
    async letPagesGoFirst() {
      const begin = performance.now()
      const isBusy = () => unanswered > 0 || performance.now() - lastAnswer < rest
      while (!ended.aborted && isBusy() && performance.now() - begin < maxCourtesyMs) await delay(25)
    },
    afterHeadStart: once(async () => {
      const begin = performance.now()
      const needsRest = () => performance.now() - lastAnswer < Math.max(minRestMs, (lastAnswer - begin) / 2)
      const isOpening = () => isScreenLoading || unanswered > 0 || needsRest()
      await delay(minHeadStartMs)
      while (!ended.aborted && performance.now() - begin < maxHeadStartMs && isOpening()) await delay(pause)
    }),
  }
}
