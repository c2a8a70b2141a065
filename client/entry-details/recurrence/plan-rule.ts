/** What the form of a rule means. Pure. */
import type { NewRecurrenceRule } from '#contract/recurrence'
import type { RecurrenceFrequency, RecurrenceType, RecurrenceWeekday } from '#shared/constants/data-model/recurrence'

export interface RuleForm {
  type: RecurrenceType
  start: Temporal.ZonedDateTime
  interval: number
  frequency: RecurrenceFrequency
  weekdays: readonly RecurrenceWeekday[]
  monthMode: 'day-of-month' | 'first-weekday' | 'last-weekday'
  daysOfMonth: readonly number[]
  weekdayOfMonth: RecurrenceWeekday
  end: 'never' | 'until' | 'count'
  until: Temporal.ZonedDateTime
  count: number
}

/** "3.9" is three, and what is none is one. */
export const atLeastOne = (typed: unknown): number => Math.max(1, Math.trunc(Number(typed)) || 1)

function readRepeat(form: RuleForm): Pick<NewRecurrenceRule, 'byDay' | 'byMonthDay'> {
  const { frequency, weekdays, monthMode, daysOfMonth, weekdayOfMonth } = form
  // A week without a day would never come: then it is the day of the start, as the rule's text says.
  if (frequency === 'weekly') return weekdays.length ? { byDay: weekdays.map(weekday => ({ weekday })) } : {}
  if (frequency !== 'monthly') return {}
  if (monthMode === 'day-of-month')
    return daysOfMonth.length ? { byMonthDay: daysOfMonth.toSorted((one, other) => one - other) } : {}
  return { byDay: [{ nth: monthMode === 'first-weekday' ? 1 : -1, weekday: weekdayOfMonth }] }
}

export function planRule(form: RuleForm): NewRecurrenceRule {
  const { type, start, interval, frequency, end, until, count } = form
  return {
    type,
    interval,
    frequency,
    dateTimeStart: new Date(start.epochMilliseconds).toISOString(),
    timezone: start.timeZoneId,
    ...readRepeat(form),
    ...(end === 'until' && { until: until.toPlainDate().toString() }),
    ...(end === 'count' && { count }),
  }
}
