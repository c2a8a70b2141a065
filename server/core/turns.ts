/**
 * Keeps the server free for everybody else while a few people ask much of it. Whoever has taken more of its time than
 * usual goes on in a lane: one request at a time, and after each the server rests for the others, however many accounts
 * ask there. Nobody waits while they are alone.
 *
 * Always true: what one person asks is let in in its order.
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
const restFactor = 0.5
/** In milliseconds. */
const maxRestMs = 3000
/** In milliseconds. A request that was let in begins within this time, and only then it is known how long it takes. */
const spacing = 20
const maxKnown = 10_000

type Asker = Caller & { address?: string }
/** Whose time something takes: without an account, that of an address. */
export const nameOf = ({ user, address }: Asker) => user?.id ?? address ?? ''

interface Person {
  taken: number
  /** When that was worked out. */
  at: number
  /** The last time in the lane. */
  letInAt: number
  /** Those of this person that wait in the lane. */
  waiting: number
  last: Promise<void>
}

export const turns = defineService(({ settings, own }) => {
  // Alone on their own machine people hold up nobody.
  const hasOthers = Boolean(settings.isOpen || settings.isBehindProxy)
  const people = new Map<string | number, Person>()
  const end = new AbortController()
  own(() => end.abort())
  /** The last two who asked. */
  let latest = { name: '' as string | number, at: Number.NEGATIVE_INFINITY }
  let other = latest
  /** When the next one in the lane may go on. */
  let freeAt = 0
  let isMeasuring = false

  function find(name: string | number): Person {
    const now = performance.now()
    const known = people.get(name)
    if (known) {
      known.taken = Math.max(0, known.taken - (now - known.at) * regained)
      known.at = now
      return known
    }
    if (people.size >= maxKnown) people.clear()
    const person = { taken: 0, at: now, letInAt: Number.NEGATIVE_INFINITY, waiting: 0, last: Promise.resolve() }
    people.set(name, person)
    return person
  }
  function isAlone(name: string | number): boolean {
    const now = performance.now()
    if (latest.name !== name) other = latest
    latest = { name, at: now }
    return now - other.at > presence
  }
  async function letIn(person: Person): Promise<void> {
    while (performance.now() < freeAt && !end.signal.aborted)
      await delay(freeAt - performance.now(), { signal: end.signal }).catch(() => {})
    person.waiting--
    person.letInAt = performance.now()
    freeAt = person.letInAt + spacing
  }

  /** Time of the server that somebody has taken, in milliseconds. */
  function note(asker: Asker, time: number): void {
    const person = find(nameOf(asker))
    person.taken += time
    const now = performance.now()
    // What somebody has running besides, such as an import, must not keep them from being let in again.
    if (now - person.letInAt < maxRestMs) freeAt = Math.max(freeAt, now + Math.min(time * restFactor, maxRestMs))
  }

  return {
    note,
    /** Before a request is carried out. */
    async wait(asker: Asker): Promise<void> {
      if (!hasOthers) return
      const name = nameOf(asker)
      const person = find(name)
      if ((isAlone(name) || person.taken <= allowance) && !person.waiting) return
      person.waiting++
      person.last = person.last.then(() => letIn(person))
      await person.last
    },
    /** For work that waits for nothing. */
    measure<T>(asker: Asker, work: () => T): T {
      if (isMeasuring) return work()
      const begin = performance.now()
      isMeasuring = true
      try {
        return work()
      } finally {
        isMeasuring = false
        note(asker, performance.now() - begin)
      }
    },
  }
})
