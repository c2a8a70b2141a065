/**
 * Keeps the server free for everybody else while a few people ask much of it. Whoever has taken more of its time than
 * usual goes on in a lane: one request at a time, and after each the server rests for the others, however many accounts
 * ask there. Nobody waits while he is alone.
 */
import { delay } from 'es-toolkit'
import type { Caller } from '../runtime'
import { defineService } from '../service'

/** In milliseconds of the server's time. A day's work takes some ten a second at most. */
const allowance = 1500
/** So much of it comes back with each millisecond. */
const regained = 0.1
/** In milliseconds: others count as present for so long after their last request. */
const presence = 10_000
/** Of the time that the last request in the lane took. */
const restFactor = 2
/** In milliseconds. */
const longestRest = 3000
/** In milliseconds. A request that was let in begins within this time, and only then it is known how long it takes. */
const spacing = 20
const mostKnown = 10_000

type Asker = Caller & { address?: string }
const nameOf = ({ user, address }: Asker) => user?.id ?? address ?? ''

export const turns = defineService(({ settings, own }) => {
  // Alone on their own machine people hold up nobody.
  const hasOthers = Boolean(settings.isOpen || settings.isBehindProxy)
  const people = new Map<string | number, { taken: number; at: number }>()
  const end = new AbortController()
  own(() => end.abort())
  /** The last two who asked. */
  let latest = { name: '' as string | number, at: Number.NEGATIVE_INFINITY }
  let other = latest
  /** When the next one in the lane may go on. */
  let freeAt = 0
  let isMeasuring = false

  function findTaken(name: string | number): number {
    const { taken, at } = people.get(name) ?? { taken: 0, at: 0 }
    return Math.max(0, taken - (performance.now() - at) * regained)
  }
  function isAlone(name: string | number): boolean {
    const now = performance.now()
    if (latest.name !== name) other = latest
    latest = { name, at: now }
    return now - other.at > presence
  }
  function add(name: string | number, time: number, isInLane: boolean): void {
    const now = performance.now()
    const taken = findTaken(name) + time
    if (people.size >= mostKnown) people.clear()
    people.set(name, { taken, at: now })
    if (isInLane && taken > allowance) freeAt = Math.max(freeAt, now + Math.min(time * restFactor, longestRest))
  }

  return {
    /** Before a request is carried out. */
    async wait(asker: Asker): Promise<void> {
      const name = nameOf(asker)
      if (!hasOthers || isAlone(name) || findTaken(name) <= allowance) return
      while (performance.now() < freeAt && !end.signal.aborted)
        await delay(freeAt - performance.now(), { signal: end.signal }).catch(() => {})
      freeAt = performance.now() + spacing
    },
    /** For work that waits for nothing. `isInLane`: it was asked for, and waited for its turn. */
    measure<T>(asker: Asker, work: () => T, isInLane = true): T {
      if (isMeasuring) return work()
      const begin = performance.now()
      isMeasuring = true
      try {
        return work()
      } finally {
        isMeasuring = false
        add(nameOf(asker), performance.now() - begin, isInLane)
      }
    },
    /** Time of the reader's thread, in milliseconds. */
    note: (asker: Asker, time: number): void => add(nameOf(asker), time, true),
  }
})
