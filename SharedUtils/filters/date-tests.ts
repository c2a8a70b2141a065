/** Terms on dates. All days are those of the reader's zone, so that today's entries are today's on every device. */
import type { NewEntry } from '#contract/entries'
import type { ListElement } from '#contract/lists'
import { dateTimeFilterModi } from '../constants/data-model/filters'
import { buildDateRange } from '../dates/date-range'
import { getEndDate, getStartDate } from '../dates/entry-dates'
import { dayAt, getZone, writeDay } from '../dates/zones'
import { getStartOfTheWeek } from '../formats/dates'
import { spend } from '../utils/effort'
import type { EntryTest, FilterContext } from './context'
import type { FilterTerm } from './filter-tree'

/** Moments; an open side lies at infinity. */
interface Span {
  from: number
  to: number
}

/** Both ask a zone, so each takes as long as many other terms. */
const stepsPerSpan = 20
const stepsPerDate = 20

const knownTypes: ReadonlySet<number> = new Set(Object.values(dateTimeFilterModi))

/** Undefined where no date can be meant. */
function findSpan(
  dateFilterType: number,
  { dateFrom, dateTo }: FilterTerm,
  { currentUser, now }: FilterContext,
): Span | undefined {
  // Anybody can ask for others, again and again: that is not to fill the log.
  if (!knownTypes.has(dateFilterType)) return undefined
  spend(stepsPerSpan)
  const range = buildDateRange({
    dateFilterType,
    timezone: currentUser?.timezone,
    startOfTheWeek: getStartOfTheWeek(currentUser?.settings?.startOfTheWeek),
    dateFrom,
    dateTo,
    now,
  })
  if (!range || (range.from === null && range.to === null)) return undefined
  const span = { from: range.from ?? Number.NEGATIVE_INFINITY, to: range.to ?? Number.POSITIVE_INFINITY }
  return span.from <= span.to ? span : undefined
}

/** Makes the test for a date that stands under `key`. */
function compileDate(
  term: FilterTerm,
  context: FilterContext,
  key: keyof NewEntry,
  makeSpanTest: (span: Span) => EntryTest,
): EntryTest {
  // Some write numbers as text.
  const dateType = Number(term.dateType ?? dateTimeFilterModi.EVERYTIME)
  if (dateType === dateTimeFilterModi.EVERYTIME) return () => true
  if (dateType === dateTimeFilterModi.EMPTY) return entry => !entry[key]
  if (dateType === dateTimeFilterModi.FILLED) return entry => Boolean(entry[key])
  const span = findSpan(dateType, term, context)
  return span ? makeSpanTest(span) : () => false
}

/** When the entry itself was made, changed or archived. */
export const compileTimestamp = (
  term: FilterTerm,
  context: FilterContext,
  key: 'created_at' | 'updated_at' | 'deprecated_at',
): EntryTest =>
  compileDate(term, context, key, ({ from, to }) => entry => {
    const moment = Date.parse(entry[key] ?? '')
    return moment >= from && moment <= to
  })

/** A date meets the span when any of it lies inside. */
export function compileDateField(term: FilterTerm, context: FilterContext, listElement: ListElement): EntryTest {
  const timezone = context.currentUser?.timezone
  const keys = ['date', 'endDate', 'duration'].map(key => `${listElement.uuid}_${key}` as keyof NewEntry)
  const [dateKey, endDateKey, durationKey] = keys as [keyof NewEntry, keyof NewEntry, keyof NewEntry]

  return compileDate(term, context, dateKey, ({ from, to }) => {
    // Most dates are single days, which compare as they are stored, without asking the zone.
    const zone = getZone(timezone)
    const dayFrom = (moment: number) => {
      const day = dayAt(zone.wallClock(moment))
      return writeDay(zone.startOf(day) < moment ? day + 1 : day)
    }
    const firstDay = Number.isFinite(from) ? dayFrom(from) : ''
    const lastDay = Number.isFinite(to) ? writeDay(dayAt(zone.wallClock(to))) : '9999-12-31'
    return listEntry => {
      const date = listEntry[dateKey] as string | null | undefined
      if (!date) return false
      if (date.length === 'YYYY-MM-DD'.length && !listEntry[endDateKey] && !listEntry[durationKey])
        return date >= firstDay && date <= lastDay
      spend(stepsPerDate)
      const question = { listEntry, listElement, timezone }
      const start = getStartDate(question)
      const end = getEndDate(question)
      return start !== null && end !== null && start <= to && end >= from
    }
  })
}
