/** Stops things that set each other off, such as a grid and its saved settings. */

/** How often each was called since it last went quiet. Guards of one key count together. */
const counts = new Map<string, number>()

interface LoopGuard {
  key: string
  max?: number
  /** After this many milliseconds without a call, refused ones included, the count begins anew. */
  timeout?: number
}

export function EndlessLoopPrevention({ key, max = 100, timeout = 1000 }: LoopGuard) {
  let quiet: ReturnType<typeof setTimeout> | undefined
  return <T>(fn: () => T): T | Promise<never> => {
    clearTimeout(quiet)
    quiet = setTimeout(() => counts.delete(key), timeout)
    const count = counts.get(key) ?? 0
    if (count >= max) {
      console.warn(`Looks like we were about to run into an endless loop. Key: ${key}. Calls: ${count}`)
      return Promise.reject(new Error('EndlessLoopPrevention: Max calls exceeded.'))
    }
    counts.set(key, count + 1)
    return fn()
  }
}
