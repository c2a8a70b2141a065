/** What a person has chosen for a series, as it came from outside. */
import { pick } from 'es-toolkit'
import { RRuleTemporal } from 'rrule-temporal'
import { checked } from '#contract/check'
import type { NewRecurrenceRule } from '#contract/recurrence'
import { recurrence } from '#shared/constants/data-model/recurrence'
import { getZone, readMoment } from '#shared/dates/zones'
import { TavrikError } from '#shared/errors/errors'
import type { RecurrenceRule } from '#shared/recurrence/rule'
import { openSeries } from '#shared/recurrence/series'

/**
 * Both ends count. Strings, fractions and NaN fail at isInteger, so the comparisons only meet
 * whole numbers.
 */
const isBetween = (least: number, most: number) => (value: unknown) =>
  Number.isInteger(value) && (value as number) >= least && (value as number) <= most
/**
 * Own keys only: a name that each object inherits, such as 'toString', must not pass for a type or
 * a weekday.
 */
const isKeyOf = (table: object) => (value: unknown) => typeof value === 'string' && Object.hasOwn(table, value)
const optional = <const Type extends 'string' | 'number' | 'array'>(type: Type, isRight: (value: never) => boolean) =>
  ({
    type: [type, 'null', 'absent'],
    // Null and absent pass here, so `isRight` never has to deal with them.
    customCheck: (value: unknown) => value == null || isRight(value as never),
  }) as const

/**
 * A missing `nth` is checked as 0, which lies in the range, so a plain weekday passes.
 */
const isWeekday = (day: { weekday?: unknown; nth?: unknown } | null) =>
  isKeyOf(recurrence.weekdays)(day?.weekday) && isBetween(-5, 5)(day?.nth ?? 0)

/**
 * The keys matter as much as the checks: checkRule picks by them, so a field that isn't described
 * here is dropped without an error.
 */
const described = {
  type: optional('string', isKeyOf(recurrence.types)),
  frequency: { type: 'string', customCheck: isKeyOf(recurrence.frequencies) },
  interval: { type: 'number', customCheck: isBetween(1, 1000) },
  timezone: optional('string', (name: string) => getZone(name).id === name || getZone(name) !== getZone(null)),
  dateTimeStart: {
    type: ['string', 'date', 'null', 'absent'],
    customCheck: (start?: string | Date | null) => !start || readMoment(start, getZone('UTC')) !== null,
  },
  until: optional('string', (day: string) => /^\d{4}-\d\d-\d\d$/.test(day) && !Number.isNaN(Date.parse(day))),
  count: optional('number', isBetween(1, 10_000)),
  byDay: optional('array', (days: never[]) => days.length <= 35 && days.every(isWeekday)),
  byMonthDay: optional(
    'array',
    (days: unknown[]) => days.length <= 62 && days.every(day => day !== 0 && isBetween(-31, 31)(day)),
  ),
} as const

const earliestStart = Date.parse('1900-01-01')
const latestStart = Date.parse('2200-01-01')

/** Whether somebody can live to see it: others take long to work out, or can't be at all. */
export function checkSeries(rule: RecurrenceRule, now: string): void {
  const start = Date.parse(rule.dateTimeStart)
  // Negated as a whole, since a date that can't be parsed gives NaN, for which both comparisons
  // are false: it is refused too.
  if (!(start >= earliestStart && start <= latestStart))
    throw new TavrikError('API_VALIDATION_FAILED', 'dateTimeStart is too far away')
  try {
    // Only whether this throws counts, not the date it finds. Whatever it throws reaches the
    // caller as a validation error.
    openSeries(RRuleTemporal, rule).after(now)
  } catch {
    throw new TavrikError('API_VALIDATION_FAILED', 'The days of this series lie too far apart')
  }
}

export const checkRule = (given: object): NewRecurrenceRule =>
  checked(pick(given as never, Object.keys(described)), described) as NewRecurrenceRule
