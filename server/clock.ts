/** The times that the server writes. */
import type { Database } from './runtime'

/**
 * Every call is later than the one before, also in the same millisecond, after the system's clock was set back, and
 * after a restart. So what changed after a moment is found by its time alone.
 */
export function makeClock(database: Database) {
  const { last: stored } = database.prepare('SELECT last FROM clock').get() as { last: number }
  let last = stored
  return {
    next(): string {
      last = Math.max(Date.now(), last + 1)
      return new Date(last).toISOString()
    },
    /** Part of every commit. */
    save: () => database.prepare('UPDATE clock SET last = ?').run(last),
  }
}
export type Clock = ReturnType<typeof makeClock>

/** When a person made something: as the request says it, for it may have waited offline, but never in the future. */
export function madeAt(given: string | undefined, now: string): string {
  const time = Date.parse(given ?? '')
  return time < Date.parse(now) ? new Date(time).toISOString() : now
}
