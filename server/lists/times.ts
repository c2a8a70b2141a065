/** How devices learn what is outdated there: for each kind of record, when it last changed. */
import { createHash } from 'node:crypto'
import type { ListTimes, UserResourceTimes, WorkspaceTimes } from '#contract/synchronization'
import type { User } from '#contract/users'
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
