/**
 * Who is in which meeting. Pages tell it while they show one, so a meeting ends when the last of them has left or
 * vanished. It is kept in memory: after a start, or a machine's sleep, everybody has the time to tell it again.
 */
import type { Meeting } from '#contract/meetings'
import { readAccount } from '../accounts/people'
import type { Caller } from '../runtime'
import { defineService } from '../service'
import { defineWorker } from '../worker'
import { endDeserted, findAllOngoing } from './meetings'

/** In milliseconds. */
const lookEvery = 30_000
/** Whoever was let in counts as there for so long, whether their page says so or not. */
const expectedFor = 10 * 60_000
const maxPresenceMs = 12 * 60 * 60_000

type Begun = Pick<Meeting, 'uuid' | 'created_at'>
const keyOf = ({ user, sessionId }: Caller) => `${user?.id} ${sessionId}`

export const attendance = defineService(runtime => {
  /** By meeting and session: until when they count as there. */
  const meetings = new Map<string, Map<string, number>>()
  /** Who was in a meeting before is not known. */
  let knownSince = Date.now()
  let lookedAt = knownSince

  function stay(uuid: string, caller: Caller, milliseconds: number): void {
    const people = meetings.get(uuid) ?? new Map<string, number>()
    meetings.set(uuid, people.set(keyOf(caller), Date.now() + Math.min(milliseconds, maxPresenceMs)))
  }
  function isDeserted({ uuid, created_at }: Begun, now: number): boolean {
    const isKnown = Date.parse(created_at) >= knownSince || now - knownSince > expectedFor
    return isKnown && [...(meetings.get(uuid)?.values() ?? [])].every(until => until <= now)
  }

  async function look(now = Date.now()): Promise<void> {
    if (now - lookedAt > 4 * lookEvery) knownSince = now
    lookedAt = now
    const ongoing = findAllOngoing(runtime.database)
    const uuids = new Set(ongoing.map(({ uuid }) => uuid))
    for (const uuid of meetings.keys()) if (!uuids.has(uuid)) meetings.delete(uuid)
    for (const meeting of ongoing) {
      // One that begins just now has nobody in it yet.
      if (now - Date.parse(meeting.created_at) < lookEvery || !isDeserted(meeting, now)) continue
      const user = meeting.created_by ? readAccount(runtime.database, meeting.created_by) : undefined
      const caller = user ? { user } : {}
      await runtime.writeAs(caller)(step =>
        endDeserted({ database: runtime.database, caller, now: step.now }, meeting.uuid),
      )
    }
  }
  defineWorker({
    about: 'Meetings that everybody has left',
    next: (_, { doneAt }) => [{ key: 'look', at: doneAt + lookEvery }],
    work: () => look(),
  })(runtime)

  return {
    look,
    expect: (uuid: string, caller: Caller): void => stay(uuid, caller, expectedFor),
    /** Answers whether the last one has left. */
    note(meeting: Begun, caller: Caller, seconds: number): boolean {
      if (seconds > 0) stay(meeting.uuid, caller, seconds * 1000)
      else meetings.get(meeting.uuid)?.delete(keyOf(caller))
      return seconds <= 0 && isDeserted(meeting, Date.now())
    },
  }
})
export default attendance
