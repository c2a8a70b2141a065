/*
 * Puts a rule into words by way of translation keys. `stringifyRecurrenceRule` first translates
 * how often the rule repeats, then joins its count or last day to that. Weekdays travel as numbers
 * and become names only at the end, through `Intl` in the given locale. A rule without a frequency
 * gives the text for invalid rules, and so does an unreadable last day where no count is set.
 */
import { type RecurrenceFrequency, recurrence } from '../constants/data-model/recurrence'
import { dayAt, dayLength, getZone } from '../dates/zones'
import { joinNames } from '../formats/joining'
import { weekdayOf } from './count'
import type { RecurrenceRule } from './rule'
import { readClockIn } from './series'

export type RuleTextKey =
  | 'RECURRENCE.INVALID_RULE'
  | `RECURRENCE.RULE_TO_TEXT.${`${Uppercase<RecurrenceFrequency>}${'' | '_INTERVAL'}` | 'COUNT_ONCE' | 'COUNT_MULTIPLE' | 'UNTIL_DATE'}`
export type TranslateInstant = (
  translationId: RuleTextKey,
  interpolateParams?: Record<string, string | number>,
) => string

/**
 * The place in this list is the number that `writeWeekday` takes, so its order matters.
 */
const weekdays = Object.values(recurrence.weekdays)
/** From 0 for Monday on. The 5th of January 1970 was one. */
export const writeWeekday = (place: number, locale: string, weekday: 'short' | 'long' = 'long'): string =>
  new Intl.DateTimeFormat(locale, { weekday, timeZone: 'UTC' }).format((4 + place) * dayLength)

/** A rule of weeks that names no day repeats on the one on which it starts. */
function findWeekdays({ byDay, dateTimeStart, timezone }: RecurrenceRule): number[] {
  // Sorting as text does for single digits: Friday and Monday, 4 and 0, become 0 and 4.
  if (byDay?.length) return byDay.map(({ weekday }) => weekdays.indexOf(weekday)).sort()
  // In the rule's zone: 2031-03-03T23:30Z is already a Tuesday in Berlin.
  return [weekdayOf(dayAt(readClockIn(getZone(timezone ?? 'UTC'), dateTimeStart)))]
}

/** "Every 2 weeks on Monday, Friday", from the week's first day on. */
function translateRepeat(rule: RecurrenceRule, translateInstant: TranslateInstant, locale: string): string {
  const { frequency, interval } = rule
  return translateInstant(
    `RECURRENCE.RULE_TO_TEXT.${frequency.toUpperCase() as Uppercase<RecurrenceFrequency>}${interval > 1 ? '_INTERVAL' : ''}`,
    {
      ...(frequency === 'weekly' && {
        weekdays: joinNames(
          findWeekdays(rule).map(place => writeWeekday(place, locale)),
          locale,
        ),
      }),
      ...(interval > 1 && { interval }),
    },
  )
}

/** A rule as people say it. `locale` writes weekdays and dates. */
export function stringifyRecurrenceRule(
  rule: Partial<RecurrenceRule> | null | undefined,
  translateInstant: TranslateInstant,
  locale = 'en',
): string {
  if (!rule?.frequency) return translateInstant('RECURRENCE.INVALID_RULE')
  const { count, until } = rule
  const repeat = translateRepeat({ interval: 1, ...rule } as RecurrenceRule, translateInstant, locale)
  // A count wins, and `until` then goes unread.
  if (Number.isInteger(count)) {
    if (count === 1) return translateInstant('RECURRENCE.RULE_TO_TEXT.COUNT_ONCE')
    return joinNames(
      [repeat, translateInstant('RECURRENCE.RULE_TO_TEXT.COUNT_MULTIPLE', { count: count as number })],
      locale,
    )
  }
  if (!until) return repeat
  // A time behind the day is cut off.
  const lastDay = Date.parse(until.slice(0, 'YYYY-MM-DD'.length))
  if (Number.isNaN(lastDay)) return translateInstant('RECURRENCE.INVALID_RULE')
  // `lastDay` is midnight in UTC; a zone to the west would write the day before.
  const date = new Intl.DateTimeFormat(locale, { dateStyle: 'medium', timeZone: 'UTC' }).format(lastDay)
  return joinNames([repeat, translateInstant('RECURRENCE.RULE_TO_TEXT.UNTIL_DATE', { date })], locale)
}
