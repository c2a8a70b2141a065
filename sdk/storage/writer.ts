/**
 * Writes one transaction after the other, in the order in which they were asked for. What is asked for while one is under
 * way goes together into the next: a burst of changes costs one wait for the disk, not many.
 */
import { type DatabaseWrite, type OfflineDatabase, ReplacedStoreError } from './offline-database'

export interface Writer {
  /** All of these, or none. */
  write(writes: readonly DatabaseWrite[]): Promise<void>
  /** After all that was asked for before, and before all that comes later. */
  run(job: () => Promise<void>): Promise<void>
}

/** A longer write has a transaction of its own. */
const maxGatheredWrites = 100

interface Waiting {
  writes: readonly DatabaseWrite[]
  resolve(): void
  reject(error: unknown): void
}

export function makeWriter(database: Pick<OfflineDatabase, 'write'>): Writer {
  let last: Promise<void> = Promise.resolve()
  let next: Waiting[] | undefined

  function run(job: () => Promise<void>): Promise<void> {
    next = undefined
    const done = last.then(job)
    last = done.catch(() => {})
    return done
  }

  async function writeTogether(waiting: readonly Waiting[]): Promise<void> {
    try {
      await database.write(waiting.flatMap(({ writes }) => writes))
      for (const { resolve } of waiting) resolve()
    } catch (error) {
      if (waiting.length === 1 || error instanceof ReplacedStoreError) for (const { reject } of waiting) reject(error)
      // One that has no room, or can't be stored, takes none of the others along.
      else for (const each of waiting) await writeTogether([each])
    }
  }

  return {
    run,
    write(writes) {
      if (writes.length > maxGatheredWrites) return run(() => database.write(writes))
      return new Promise((resolve, reject) => {
        const waiting = { writes, resolve, reject }
        if (next) {
          next.push(waiting)
          return
        }
        const gathered = [waiting]
        void run(() => {
          if (next === gathered) next = undefined
          return writeTogether(gathered)
        })
        next = gathered
      })
    },
  }
}
