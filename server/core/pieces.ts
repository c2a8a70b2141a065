/**
 * Work that takes long, in many small pieces: others are answered in between. Each piece counts as the time of whoever
 * asked, and has the bounds of a request.
 */
/** Runs what waits for nothing, in the name of whoever asks. */
export type Work = <T>(run: () => T) => T

let round: Promise<void> = Promise.resolve()
/** However much long work goes on at the same moment, the others are heard between any two of its pieces. */
export function nextRound(): Promise<void> {
  round = round.then(() => new Promise(resolve => setImmediate(resolve)))
  return round
}

/** In milliseconds. */
const maxAtOnce = 20

/** `pieces` yields wherever it can pause. */
export async function inPieces<T>(work: Work, pieces: Iterator<unknown, T>): Promise<T> {
  const goOn = () => {
    const begin = performance.now()
    let next = pieces.next()
    while (!next.done && performance.now() - begin < maxAtOnce) next = pieces.next()
    return next
  }
  for (;;) {
    const next = work(goOn)
    if (next.done) return next.value
    await nextRound()
  }
}
