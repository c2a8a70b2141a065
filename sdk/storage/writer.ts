/**
 * Writes one transaction after the other, in the order in which they were asked for. What is asked for while one is under
 * way goes together into the next: a burst of changes costs one wait for the disk, not many.
 */
import type { OfflineDatabase, Write } from './offline-database'

export interface Writer {
  write(writes: readonly Write[]): Promise<void>
  whenIdle(): Promise<void>
}

export function makeWriter(database: Pick<OfflineDatabase, 'write'>): Writer {
  let last: Promise<void> = Promise.resolve()
  let next: { writes: Write[]; done: Promise<void> } | undefined

  return {
    write(writes) {
      if (next) {
        next.writes.push(...writes)
        return next.done
      }
      const gathered = [...writes]
      const done = last.then(() => {
        next = undefined
        return database.write(gathered)
      })
      next = { writes: gathered, done }
      last = done.catch(() => {})
      return done
    },
    whenIdle: () => last,
  }
}
