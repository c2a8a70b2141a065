/** The stretch of time that a date filter means. */
import { dateTimeFilterModi } from '../constants/data-model/filters'
import { type StartOfTheWeek, startOfTheWeekValues } from '../formats/dates'
import { type DateInput, getUniversalDateTime } from './zones'

/** Both ends belong to it. Null: open on this side. */
export interface DateRange {
  from: Temporal.ZonedDateTime | null
  to: Temporal.ZonedDateTime | null
}

type Days = readonly [first: Temporal.PlainDate, last: Temporal.PlainDate]
const dayFromToday = (today: Temporal.PlainDate, days: number): Days => [today.add({ days }), today.add({ days })]
const weekFromToday = (today: Temporal.PlainDate, weeks: number, { isoWeekday }: StartOfTheWeek): Days => {
  const first = today.subtract({ days: (today.dayOfWeek - isoWeekday + 7) % 7 }).add({ weeks })
  return [first, first.add({ days: 6 })]
}
const monthFromToday = (today: Temporal.PlainDate, months: number): Days => {
  const first = today.with({ day: 1 }).add({ months })
  return [first, first.add({ months: 1 }).subtract({ days: 1 })]
}
const yearFromToday = (today: Temporal.PlainDate, years: number): Days => {
  const first = today.with({ month: 1, day: 1 }).add({ years })
  return [first, first.add({ years: 1 }).subtract({ days: 1 })]
}

const { OVERDUE, UPCOMING, CUSTOM, EVERYTIME, EMPTY, FILLED, ...stretches } = dateTimeFilterModi
const daysOf: Record<
  (typeof stretches)[keyof typeof stretches],
  (today: Temporal.PlainDate, startOfTheWeek: StartOfTheWeek) => Days
> = {
  [stretches.YESTERDAY]: today => dayFromToday(today, -1),
  [stretches.TODAY]: today => dayFromToday(today, 0),
  [stretches.TOMORROW]: today => dayFromToday(today, 1),
  [stretches.LAST_WEEK]: (today, start) => weekFromToday(today, -1, start),
  [stretches.THIS_WEEK]: (today, start) => weekFromToday(today, 0, start),
  [stretches.NEXT_WEEK]: (today, start) => weekFromToday(today, 1, start),
  [stretches.LAST_MONTH]: today => monthFromToday(today, -1),
  [stretches.THIS_MONTH]: today => monthFromToday(today, 0),
  [stretches.NEXT_MONTH]: today => monthFromToday(today, 1),
  [stretches.LAST_YEAR]: today => yearFromToday(today, -1),
  [stretches.THIS_YEAR]: today => yearFromToday(today, 0),
  [stretches.NEXT_YEAR]: today => yearFromToday(today, 1),
}
const isStretch = (modus: number): modus is keyof typeof daysOf => Object.hasOwn(daysOf, modus)

interface DateRangeQuestion {
  /** One of `dateTimeFilterModi`. */
  dateFilterType: number
  timezone?: string | null
  startOfTheWeek?: StartOfTheWeek
  /** The bounds of CUSTOM. A day is its first moment, also as the upper bound. What is no date leaves its side open. */
  dateFrom?: DateInput | null
  dateTo?: DateInput | null
  now?: number
}
/** Null for a mode that doesn't exist. */
export function buildDateRange({
  dateFilterType: modus,
  timezone,
  startOfTheWeek = startOfTheWeekValues.MONDAY,
  dateFrom,
  dateTo,
  now = Date.now(),
}: DateRangeQuestion): DateRange | null {
  const read = getUniversalDateTime({ timezone })
  if (modus === EVERYTIME || modus === EMPTY || modus === FILLED) return { from: null, to: null }
  if (modus === CUSTOM) return { from: dateFrom ? read(dateFrom) : null, to: dateTo ? read(dateTo) : null }

  const today = read(now) as Temporal.ZonedDateTime
  const beginningOf = (day: Temporal.PlainDate) => day.toZonedDateTime(today.timeZoneId)
  const endOf = (day: Temporal.PlainDate) => beginningOf(day.add({ days: 1 })).subtract({ milliseconds: 1 })
  if (modus === OVERDUE) return { from: null, to: endOf(today.toPlainDate().subtract({ days: 1 })) }
  if (modus === UPCOMING) return { from: endOf(today.toPlainDate()), to: null }
  if (isStretch(modus)) {
    const [first, last] = daysOf[modus](today.toPlainDate(), startOfTheWeek)
    return { from: beginningOf(first), to: endOf(last) }
  }
  console.error('Unsupported date filter type', modus)
  return null
}
