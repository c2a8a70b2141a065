/**
 * Writes one transaction after the other, in the order in which they were asked for. What is asked for while one is
 * under
 * way goes together into the next: a burst of changes costs one wait for the disk, not many.
 */
import type { OfflineDatabase, Write } from './offline-database'

export interface Writer {
  write(writes: readonly Write[]): Promise<void>
  /** After all that was asked for before, and before all that comes later. */
  run(job: () => Promise<void>): Promise<void>
}

/** A longer write has a transaction of its own: where there is no room for it, there may be for the others. */
const longest = 100

export function makeWriter(database: Pick<OfflineDatabase, 'write'>): Writer {
  let last: Promise<void> = Promise.resolve()
  let next: { writes: Write[]; done: Promise<void> } | undefined

  function run(job: () => Promise<void>): Promise<void> {
    next = undefined
    const done = last.then(job)
    last = done.catch(() => {})
    return done
  }

  return {
    run,
    write(writes) {
      if (writes.length > longest) return run(() => database.write(writes))
      if (next) {
        next.writes.push(...writes)
        return next.done
      }
      const gathered = [...writes]
      const done = run(() => {
        if (next?.writes === gathered) next = undefined
        return database.write(gathered)
      })
      next = { writes: gathered, done }
      return done
    },
  }
}
