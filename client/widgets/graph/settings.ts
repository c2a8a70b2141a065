/** What a graph shows, as its view stores it: fields by their short ids, everything else by names. */
import type { TextKey } from '#client/core'
import type { ListElement } from '#contract/lists'
import { elementcategoriesById } from '#shared/elements/element-categories'
import { type AggregateModus, aggegrateModi, type GraphInterval, graphIntervals } from '#shared/formats/aggregations'
import { categoryColors } from '#shared/formats/colors'

const { SUM, AVG, MIN, MAX } = aggegrateModi
const { DAYS, WEEKS, MONTHS, YEARS } = graphIntervals

interface Option<Value> {
  name: string
  value: Value
  translateId: TextKey
}
/**
 * The tuple type demands at least one entry, so `aggregations[0]` is known to exist. That first
 * entry is also what a series gets when its stored name is missing or unknown, so putting another
 * one first changes the default.
 */
export const aggregations: readonly [Option<AggregateModus>, ...Option<AggregateModus>[]] = [
  { name: 'sum', value: SUM, translateId: 'GRAPH.SUM' },
  { name: 'avg', value: AVG, translateId: 'GRAPH.AVERAGE' },
  { name: 'min', value: MIN, translateId: 'GRAPH.MINIMUM' },
  { name: 'max', value: MAX, translateId: 'GRAPH.MAXIMUM' },
]
/**
 * As above, the first entry doubles as the default, here days.
 */
export const intervals: readonly [Option<GraphInterval>, ...Option<GraphInterval>[]] = [
  { name: 'days', value: DAYS, translateId: 'GRAPH.DAYS' },
  { name: 'weeks', value: WEEKS, translateId: 'GRAPH.WEEKS' },
  { name: 'months', value: MONTHS, translateId: 'GRAPH.MONTHS' },
  { name: 'years', value: YEARS, translateId: 'GRAPH.YEARS' },
]
export type GraphKind = 'line' | 'area' | 'bar'
/**
 * It has a name of its own because it is the fallback for a missing or unknown type, although it
 * stands last in the list.
 */
const columns: Option<GraphKind> = { name: 'ColumnChart', value: 'bar', translateId: 'GRAPH.COLUMNS' }
export const graphTypes: readonly Option<GraphKind>[] = [
  { name: 'LineChart', value: 'line', translateId: 'GRAPH.LINES' },
  { name: 'AreaChart', value: 'area', translateId: 'GRAPH.AREAS' },
  columns,
]

/**
 * `aggregations` belongs to `y` by position: the second name applies to the second field. Names
 * are plain strings here and are checked when read.
 */
export interface GraphSettings {
  x?: string
  y?: readonly string[]
  aggregations?: readonly string[]
  interval?: string
  type?: string
}
export interface Series {
  identifier: string
  element: ListElement
  /** In what is stored. */
  place: number
  aggregation: Option<AggregateModus>
  color: string
}

const typeNameOf = ({ elementcategory }: ListElement) => elementcategoriesById[elementcategory].name
const times = ['Date', 'Created_at', 'Updated_at']
export const isTimeField = (element: ListElement): boolean => times.includes(typeNameOf(element))
/** From the last to the first. */
export const findXFields = (elements: readonly ListElement[]): ListElement[] =>
  elements.filter(element => [...times, 'Categories', 'Persons'].includes(typeNameOf(element))).toReversed()
export const findYFields = (elements: readonly ListElement[]): ListElement[] =>
  elements.filter(element => ['Number', 'Formula'].includes(typeNameOf(element)))

/** `isUntouched`: nobody has taken a field out since the view was opened, so without any it shows the usual one. */
export function readGraphSettings(stored: GraphSettings, elements: readonly ListElement[], isUntouched = true) {
  const xFields = findXFields(elements)
  const yFields = findYFields(elements)
  // The fields come last to first, so this takes the last one whose type name doesn't end in
  // `_at`. With Created_at, Date, Categories it is Categories; with nothing but Created_at and
  // Updated_at it is Updated_at.
  const usualX = xFields.find(element => !typeNameOf(element).endsWith('_at')) ?? xFields.at(0)
  // A stored field that is gone leaves `x` undefined; the usual one steps in just where nothing
  // was stored.
  const x = stored.x === undefined ? usualX : xFields.find(({ shortId }) => shortId === stored.x)
  const usualY = isUntouched ? yFields.slice(0, 1).flatMap(({ shortId }) => shortId ?? []) : []
  const y = stored.y?.length ? stored.y : usualY
  // `place` counts the stored ids, including those no longer found, so that each aggregation stays
  // with its field. If the first of two ids is gone, the second is still `series-1` with the
  // second aggregation, but it gets the first colour, since colours are given out afterwards by
  // the order of what is left.
  const series = y.flatMap((id, place): Series[] => {
    const element = yFields.find(({ shortId }) => shortId === id)
    const aggregation = aggregations.find(({ name }) => name === stored.aggregations?.[place]) ?? aggregations[0]
    return element ? [{ identifier: `series-${place}`, element, place, aggregation, color: '' }] : []
  })
  return {
    x,
    y,
    series: series.map((each, index) => ({
      ...each,
      color: categoryColors[index % categoryColors.length]?.colorHex ?? '',
    })),
    interval: intervals.find(({ name }) => name === stored.interval) ?? intervals[0],
    type: graphTypes.find(({ name }) => name === stored.type) ?? columns,
  }
}
