/**
 * Lets a burst of calls under one key run at once and then once in each window, the windows growing while calls keep
 * coming.
 */
const minWaitMs = 1000
const maxWaitMs = 10_000
const waitAt = (depth: number) => Math.min(minWaitMs + (depth > 0 ? 100 * 2 ** depth : 0), maxWaitMs)

export function makeThrottle(): (key: string, run: () => void) => void {
  /** Keys whose window is open, and whether somebody called meanwhile. */
  const open = new Map<string, boolean>()

  return function call(key, run, depth = 0) {
    if (open.has(key)) {
      open.set(key, true)
      return
    }
    open.set(key, false)
    run()
    setTimeout(() => {
      const isCalled = open.get(key)
      open.delete(key)
      if (isCalled) call(key, run, depth + 1)
    }, waitAt(depth))
  } as (key: string, run: () => void, depth?: number) => void
}
