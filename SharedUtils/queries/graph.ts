/** The points of a graph: one for each stretch of time, category or person that entries have. */
import { mean, sum } from 'es-toolkit'
import type { PublicUser } from '#contract/accounts'
import type { FilterTree, ListEntry } from '#contract/entries'
import type { GraphData, GraphParameters, GraphPoint } from '#contract/graph'
import type { Category, ListElement } from '#contract/lists'
import { getStartDate } from '../dates/entry-dates'
import { dayAt, dayLength, getZone, startOfWeek, writeDay } from '../dates/zones'
import { aggegrateModi, graphIntervals } from '../formats/aggregations'
import { getStartOfTheWeek } from '../formats/dates'
import { makeNumbersReader, typeNameOf } from './numbers'
import { findEntries, type ReadableList } from './readable-list'

const { SUM, AVG, MIN, MAX } = aggegrateModi
const aggregates: Readonly<Record<number, (numbers: readonly number[]) => number>> = {
  [SUM]: sum,
  [AVG]: mean,
  [MIN]: numbers => numbers.reduce((least, number) => Math.min(least, number)),
  [MAX]: numbers => numbers.reduce((greatest, number) => Math.max(greatest, number)),
}

/** The first day of the stretch that a day lies in. */
function startOfInterval(day: number, interval: number, isoWeekday: number): number {
  if (interval === graphIntervals.WEEKS) return startOfWeek(day, { isoWeekday })
  const written = writeDay(day)
  const first: Readonly<Record<number, string>> = {
    [graphIntervals.MONTHS]: `${written.slice(0, 7)}-01`,
    [graphIntervals.YEARS]: `${written.slice(0, 4)}-01-01`,
  }
  const start = first[interval]
  return start ? Date.parse(start) / dayLength : day
}

type Read = (entry: ListEntry) => readonly (string | null)[]

/** Undefined for a field that can't be an axis. */
function compileAxis(
  list: ReadableList,
  element: ListElement,
  interval: number,
): { isTime: boolean; read: Read } | undefined {
  const { timezone, settings } = list.currentUser ?? {}
  const zone = getZone(timezone)
  const { isoWeekday } = getStartOfTheWeek(settings?.startOfTheWeek)
  const dayOf = (moment: number | null) =>
    moment === null ? [] : [writeDay(startOfInterval(dayAt(zone.wallClock(moment)), interval, isoWeekday))]
  const typeName = typeNameOf(element)
  if (typeName === 'Date')
    return { isTime: true, read: listEntry => dayOf(getStartDate({ listEntry, listElement: element, timezone })) }
  if (typeName === 'Created_at' || typeName === 'Updated_at') {
    const key = typeName === 'Created_at' ? 'created_at' : 'updated_at'
    return { isTime: true, read: entry => dayOf(entry[key] ? Date.parse(entry[key]) : null) }
  }
  if (typeName !== 'Categories' && typeName !== 'Persons') return undefined
  const namesOf = (entry: ListEntry) => {
    const held = (entry as unknown as Record<string, unknown>)[
      `${element.uuid}_${typeName === 'Categories' ? 'categories' : 'persons'}_sort`
    ]
    return typeName === 'Categories'
      ? ((held ?? []) as Category[]).map(({ name }) => name)
      : ((held ?? []) as PublicUser[]).map(({ displayname, fullname }) => displayname || fullname)
  }
  return {
    isTime: false,
    read(entry) {
      const names = namesOf(entry)
      return names.length ? names : [null]
    },
  }
}

export function readGraph(
  list: ReadableList,
  { filter, graphParameters }: { filter?: FilterTree | null; graphParameters: GraphParameters },
): Omit<GraphData, 'list'> {
  const [x] = graphParameters.xAxisElementParams
  const element = list.elements.find(({ id }) => id === x?.elementId)
  const axis = element && compileAxis(list, element, x?.aggregateInterval ?? graphIntervals.DAYS)
  const entries = findEntries(list, { filter }).slice()
  const total = findEntries(list).length
  const groups = new Map<string | null, ListEntry[]>()
  for (const entry of entries) {
    for (const key of axis?.read(entry) ?? []) {
      const group = groups.get(key)
      if (group) group.push(entry)
      else groups.set(key, [entry])
    }
  }
  const series = graphParameters.yAxisElementParams.flatMap(({ elementId, aggregateModus = SUM, identifier }) => {
    if (elementId === 'COUNT') return { identifier, work: (some: readonly ListEntry[]) => some.length }
    const summed = list.elements.find(({ id }) => id === elementId)
    const read = summed && makeNumbersReader(summed)
    const aggregate = aggregates[aggregateModus] ?? sum
    return read
      ? {
          identifier,
          work(some: readonly ListEntry[]) {
            const numbers = read(some)
            return numbers.length ? aggregate(numbers) : null
          },
        }
      : []
  })
  const keys = [...groups.keys()]
  if (axis?.isTime) keys.sort()
  const graphData = keys.map((key): GraphPoint => {
    const figures = series.map(({ identifier, work }) => [identifier, work(groups.get(key) ?? [])])
    return { ...(axis?.isTime ? { date: key as string } : { groupName: key }), ...Object.fromEntries(figures) }
  })
  const minimum = keys[0]
  const maximum = keys.at(-1)
  return {
    graphData,
    total,
    filteredTotal: entries.length,
    minAndMaxValues: axis?.isTime && minimum && maximum ? { minimum, maximum } : null,
  }
}
