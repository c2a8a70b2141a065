/**
 * For work that only so much of is done at the same time, such as what a thread reads. Those who wait take turns: whoever
 * asks for thirty things holds the others up by one of them.
 */
export function makeLanes(count: number) {
  let free = count
  /** By person, whose turn is next first. */
  const waiting = new Map<unknown, (() => void)[]>()

  function wait(whose: unknown): Promise<void> {
    return new Promise(resolve => {
      const own = waiting.get(whose) ?? []
      own.push(resolve)
      waiting.set(whose, own)
    })
  }
  function passOn(): void {
    const [next] = waiting
    if (!next) {
      free++
      return
    }
    const [whose, [begin, ...others]] = next
    waiting.delete(whose)
    if (others.length) waiting.set(whose, others)
    begin?.()
  }

  return async function take<T>(whose: unknown, work: () => Promise<T>): Promise<T> {
    if (free > 0) free--
    else await wait(whose)
    try {
      return await work()
    } finally {
      passOn()
    }
  }
}
