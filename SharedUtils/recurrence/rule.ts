import type { EntryRecord, EntryValues } from '#contract/entries'
import type { RecurrenceFrequency, RecurrenceType, RecurrenceWeekday } from '../constants/data-model/recurrence'

/**
 * How the entries of a list repeat in one of its date fields. The parts mean what they mean in the iCalendar standard.
 */
export interface RecurrenceRule {
  id: number
  listId: number
  /** The date field. */
  elementId: number
  type: RecurrenceType
  frequency: RecurrenceFrequency
  interval: number
  /** Where its clock times are meant: a series at nine stays at nine when clocks change. */
  timezone?: string | null
  dateTimeStart: string
  /** The last day, YYYY-MM-DD. */
  until?: string | null
  count?: number | null
  byDay?: readonly { weekday: RecurrenceWeekday; nth?: number | null }[] | null
  byMonthDay?: readonly number[] | null
  /** They are left out, but keep their numbers in the series. */
  exceptionDates?: readonly string[] | null
  /** What every occurrence holds. */
  template: EntryValues & Partial<EntryRecord>
  deprecated_at?: string | null
}

/** Until the server has made the rule. Real ones are above zero. */
export const makeProvisionalRuleId = (actionUuid: string): number => -1 - Number.parseInt(actionUuid.slice(0, 8), 16)
export const isProvisionalRule = ({ id }: Pick<RecurrenceRule, 'id'>): boolean => id < 0

/** An occurrence that nobody stored, worked out from its rule: an entry without `id` and `uuid`. */
export type VirtualOccurrence = EntryValues &
  Partial<EntryRecord> & { listId: number; occurrence: { ruleId: number; sequence: number; date: string } }
