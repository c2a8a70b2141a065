/** How devices learn what is outdated there: for each kind of record, when it last changed. */
import { createHash } from 'node:crypto'
import type { ListTimes, UserResourceTimes, WorkspaceTimes } from '#contract/synchronization'
import type { User } from '#contract/users'
import { remembered } from '../core/remembered'
import type { ReadContext, Right } from '../rights/rights'

/** As this person may see it. Null: there is nothing of that kind. */
export interface TimesCall extends ReadContext {
  id: number
  right: Right
}
export interface Times {
  list?(call: TimesCall): Partial<ListTimes>
  workspace?(call: TimesCall): Partial<WorkspaceTimes>
  /**
   * What belongs to the person. Devices only ask whether it is another text than before: `stampOf` does where no time
   * tells it.
   */
  person?(call: ReadContext & { user: User }): Partial<UserResourceTimes>
}
/** A file `<area>.times.ts` exports those of its records as its default. */
export const defineTimes = (times: Times): Times => times

export const stampOf = (records: unknown): string =>
  createHash('sha1').update(JSON.stringify(records)).digest('base64url')

/** What somebody sees of places, and who decides that. */
const tablesOfPlaces = [
  ...['accesses', 'lists', 'workspaces', 'organizations'],
  ...['groups', 'groupUsers', 'subgroups', 'users', 'accountClaims'],
]

/**
 * The stamp of what somebody sees in these tables. Every page asks for it at its start, and most find all as it was: so it
 * is remembered until one of them is written.
 */
export function rememberStamp(read: (from: ReadContext) => unknown): (from: ReadContext) => string {
  const findHeld = remembered(tablesOfPlaces, (_database, _key: string): { stamp?: string } => ({}))
  return from => {
    const { user, sessionId, address, accessUuid } = from.caller
    // The password of a list expires by the clock.
    if (accessUuid) return stampOf(read(from))
    const held = findHeld(from.database, [user?.id, sessionId !== undefined, address].join(' '))
    held.stamp ??= stampOf(read(from))
    return held.stamp
  }
}
