/**
 * Time along the screen, and what people have to do in it. Both know no list: a list's timeline uses them, and the
 * planning of many lists.
 *
 *     const axis = makeTimeAxis(scope, { unit: 'day' })
 *     const statistics$ = followWorkload(scope, { entries$, readTask$, daysOff$: rules$ })
 *     <Workload axis={axis} people$={people$} statistics$={statistics$} rules$={rules$} look="bars" title="March" />
 *
 * Days are counted from 1 January 1970, as everywhere.
 */
import type texts from '#localization/en/viewModi.workload.json'

export { makeTimeAxis, scrollAlong, type TimeAxis, type TimeAxisOptions, type TimeColumn } from './axis/time-axis'
export { isWeekend, TimeHeader, yearOf } from './axis/time-header'
export {
  columnOfDay,
  daysOfColumn,
  daysPerUnit,
  isTimeUnit,
  type TimeUnit,
} from './axis/time-units'
export { TimeWindow } from './axis/time-window'
export { nameOfUnit, unitItems } from './axis/unit-menu'
export { followWorkload, readWorkloadTask } from './follow-workload'
export {
  type ColumnWorkload,
  type DaysOff,
  formatWorkload,
  type UserWorkload,
  unassignedFakeUser,
  type WorkloadEvaluation,
  type WorkloadRules,
  type WorkloadStatistics,
  type WorkloadStats,
  type WorkloadTask,
} from './statistics'
export {
  getWorkloadTooltip,
  unassignedPerson,
  Workload,
  type WorkloadCell,
  type WorkloadPerson,
  type WorkloadProps,
} from './workload'

declare module '#client/core' {
  interface Texts extends WorkloadTexts {}
}
type WorkloadTexts = typeof texts
