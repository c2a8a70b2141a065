/** How entries repeat. */
import type { ValueOf } from './value-of'

export const recurrence = {
  /** `auto` repeats the entry on its dates, seen in calendars ahead of time; `task` is for task lists only. */
  types: { auto: 'auto', task: 'task' },
  /** The state of an occurrence. */
  states: { taskDone: 'taskDone' },
  frequencies: {
    daily: { frequency: 'daily', unit: 'day' },
    weekly: { frequency: 'weekly', unit: 'week' },
    monthly: { frequency: 'monthly', unit: 'month' },
    yearly: { frequency: 'yearly', unit: 'year' },
  },
  /** As in the iCalendar standard. */
  weekdays: { MO: 'MO', TU: 'TU', WE: 'WE', TH: 'TH', FR: 'FR', SA: 'SA', SU: 'SU' },
} as const
export type RecurrenceType = ValueOf<typeof recurrence.types>
export type RecurrenceFrequency = keyof typeof recurrence.frequencies
export type RecurrenceWeekday = ValueOf<typeof recurrence.weekdays>
