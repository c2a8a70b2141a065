/**
 * What calendars show of several lists between two moments: dated entries, what repeats, and how much lies on each day.
 */
import { sortBy, uniqBy } from 'es-toolkit'
import type { ListEntry } from '#contract/entries'
import type { CalendarSource, TotalsPerDay } from '#contract/global-entries'
import type { ListElement } from '#contract/lists'
import { getEndDate, getNumberOfSpanningDays, getStartDate } from '../dates/entry-dates'
import { dayAt, dayLength, getZone, writeDay } from '../dates/zones'
import { lengthOfOccurrences } from '../recurrence/length'
import type { RecurrenceRuleUtils } from '../recurrence/occurrences'
import type { RecurrenceRule, VirtualOccurrence } from '../recurrence/rule'
import { joinComputedValuesToVirtualOccurrences } from '../recurrence/templates'
import { compileListFilter, findEntries, type ReadableList } from './readable-list'

/** Moments; both belong to it. */
export interface CalendarSpan {
  from: number
  to: number
}
export interface OpenCalendarSource {
  list: ReadableList
  dateElement: ListElement
  filter: CalendarSource['filter']
}

/** A source whose list or field is not there shows nothing. */
export const openCalendarSources = (
  lists: readonly ReadableList[],
  sources: readonly CalendarSource[],
): OpenCalendarSource[] =>
  sources.flatMap(({ listId, dateElementId, filter }) => {
    const list = lists.find(each => each.listId === listId)
    const dateElement = list?.elements.find(({ id }) => id === dateElementId)
    return list && dateElement ? [{ list, dateElement, filter }] : []
  })

/** What repeats is the same for all sources of one list and field, since no filter applies to it. */
export const withoutRepeated = (sources: readonly OpenCalendarSource[]): OpenCalendarSource[] =>
  uniqBy(sources, ({ list, dateElement }) => `${list.listId} ${dateElement.id}`)

const dateOf = ({ list, dateElement }: OpenCalendarSource, listEntry: ListEntry) => ({
  listEntry,
  listElement: dateElement,
  timezone: list.currentUser?.timezone,
})

/** Whatever the filter says. */
function findDated(source: OpenCalendarSource, { from, to }: CalendarSpan): ListEntry[] {
  const key = `${source.dateElement.uuid}_date` as const
  return findEntries(source.list)
    .slice()
    .filter(entry => {
      const start = entry[key] ? getStartDate(dateOf(source, entry)) : null
      return start !== null && start <= to && (start >= from || (getEndDate(dateOf(source, entry)) as number) >= from)
    })
}

export const findCalendarEntries = (sources: readonly OpenCalendarSource[], span: CalendarSpan): ListEntry[] =>
  sources.flatMap(source => findDated(source, span).filter(compileListFilter(source.list, source.filter)))

/**
 * An entry counts on each day of the span that it touches, and comes along when it lies inside the page of one of them.
 * `pause` lets others have their turn between two sources.
 */
export async function readCalendarDays(
  sources: readonly OpenCalendarSource[],
  span: CalendarSpan,
  { skipPerDay = 0, limitPerDay = 0 } = {},
  pause: () => Promise<void> = async () => {},
): Promise<TotalsPerDay & { listEntries: ListEntry[] }> {
  const zone = getZone(sources[0]?.list.currentUser?.timezone)
  const dayOf = (moment: number) => dayAt(zone.wallClock(moment))
  const spanStart = dayOf(span.from)
  const spanEnd = dayOf(span.to)
  // An entry can touch each day of many years: counting in numbers alone takes a millisecond for a million.
  const makeCounts = () => new Uint32Array(Math.max(0, spanEnd - spanStart + 1))
  const totals = makeCounts()
  const filteredTotals = makeCounts()
  const listEntries: ListEntry[] = []
  for (const source of sources) {
    await pause()
    const matches = compileListFilter(source.list, source.filter)
    for (const entry of findDated(source, span)) {
      const date = dateOf(source, entry)
      const startDay = dayOf(getStartDate(date) as number)
      const firstDay = Math.max(startDay, spanStart) - spanStart
      const lastDay = Math.max(firstDay, Math.min(startDay + getNumberOfSpanningDays(date) - 1, spanEnd) - spanStart)
      const isShown = matches(entry)
      let isOnPage = false
      for (let day = firstDay; day <= lastDay; day++) {
        totals[day] = (totals[day] ?? 0) + 1
        if (!isShown) continue
        const place = filteredTotals[day] ?? 0
        filteredTotals[day] = place + 1
        isOnPage ||= place >= skipPerDay && place < skipPerDay + limitPerDay
      }
      if (isOnPage) listEntries.push(entry)
    }
  }
  const byDay = (counts: Uint32Array) =>
    Object.fromEntries(
      [...counts.entries()].flatMap(([day, count]) => (count ? [[writeDay(spanStart + day), count]] : [])),
    )
  return { listEntries, listEntriesTotalPerDay: byDay(totals), listEntriesFilteredTotalPerDay: byDay(filteredTotals) }
}

/**
 * Rules that may have an occurrence in the span. Their days are meant in their own zones, so it is taken two days
 * wider.
 */
export function findRepeating(
  { dateElement }: OpenCalendarSource,
  rules: readonly RecurrenceRule[],
  { from, to }: CalendarSpan,
): RecurrenceRule[] {
  const margin = 2 * dayLength
  const repeating = rules.filter(rule => {
    const { deprecated_at, elementId, type, template, until, dateTimeStart } = rule
    return (
      !deprecated_at &&
      elementId === dateElement.id &&
      type === 'auto' &&
      Object.keys(template ?? {}).length > 0 &&
      (!until || Date.parse(until) >= from - margin - lengthOfOccurrences(rule, dateElement)) &&
      Date.parse(dateTimeStart) <= to + margin
    )
  })
  return sortBy(repeating, ['id'])
}

type Joining = Omit<Parameters<typeof joinComputedValuesToVirtualOccurrences>[0], 'virtualOccurrences' | 'elements'>

/** An occurrence that has become an entry is shown as that one alone. No filter applies to the others. */
export function findOccurrences(
  { list }: OpenCalendarSource,
  {
    rules,
    span,
    utils,
    ...joining
  }: Joining & { rules: readonly RecurrenceRule[]; span: CalendarSpan; utils: RecurrenceRuleUtils },
): VirtualOccurrence[] {
  const keyOf = ({ ruleId, sequence }: { ruleId: number; sequence: number }) => `${ruleId} ${sequence}`
  const stored = new Set<string>()
  for (const { occurrence, deprecated_at } of list.values())
    if (occurrence && !deprecated_at) stored.add(keyOf(occurrence))
  const { elements, listId, currentUser } = list
  const range = { ...span, timezone: currentUser?.timezone }
  const all = utils.buildEntriesForOccurrencesInRange({ rules, range, elementsByListId: { [listId]: elements } })
  return joinComputedValuesToVirtualOccurrences({
    virtualOccurrences: all.filter(({ occurrence }) => !stored.has(keyOf(occurrence))),
    elements,
    ...joining,
  })
}
