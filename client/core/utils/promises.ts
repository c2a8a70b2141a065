/** One thing after the other, not too long, and once more if it fails. For all at once there is `Promise.all`. */

export async function mapSeries<T, R>(
  items: readonly T[],
  fn: (item: T, index: number) => R | Promise<R>,
): Promise<R[]> {
  const results: R[] = []
  for (const [index, item] of items.entries()) results.push(await fn(item, index))
  return results
}

export async function timeout<T>(promise: Promise<T>, milliseconds: number): Promise<T> {
  let timer: ReturnType<typeof setTimeout> | undefined
  const late = new Promise<never>((_, reject) => {
    timer = setTimeout(() => reject(new Error(`Promise timed out after ${milliseconds}ms.`)), milliseconds)
  })
  try {
    return await Promise.race([promise, late])
  } finally {
    clearTimeout(timer)
  }
}

/** Calls again at once after a failure, `retries` times at most. */
export async function executePromiseFn<T>({ fn, retries = 0 }: { fn: () => Promise<T>; retries?: number }): Promise<T> {
  try {
    return await fn()
  } catch (error) {
    if (retries === 0) throw error
    return executePromiseFn({ fn, retries: retries - 1 })
  }
}
