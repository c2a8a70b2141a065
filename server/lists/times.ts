/** How devices learn what is outdated there: for each kind of record, when it last changed. */
import type { ListTimes, WorkspaceTimes } from '#contract/synchronization'
import type { From, Right } from './rights'

/** As this person may see it. Null: there is nothing of that kind. */
export interface TimesCall extends From {
  id: number
  right: Right
}
export interface Times {
  list?(call: TimesCall): Partial<ListTimes>
  workspace?(call: TimesCall): Partial<WorkspaceTimes>
}
/** A file `<area>.times.ts` exports those of its records as its default. */
export const defineTimes = (times: Times): Times => times
