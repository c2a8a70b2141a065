/**
 * What stands under the columns of a table: one figure a field, over all entries and over those that pass the filter.
 */
import { mapValues, sum } from 'es-toolkit'
import type { BodyOf } from '#contract/define'
import type { ListEntry } from '#contract/entries'
import type { Aggregates, TableAggregations } from '#contract/entry-queries'
import type { ListElement } from '#contract/lists'
import { isFilterEmpty } from '../filters/filter-tree'
import { getPrimaryColumn } from '../sorting/primary-column'
import { makeNumbersReader, typeNameOf } from './numbers'
import { withoutEntries } from './pages'
import { findEntries, type ReadableList } from './readable-list'

type Aggregate = (entries: readonly ListEntry[]) => number | null

/** The mean is that of all entries, also of those without a number. */
const ofNumbers = new Map<unknown, (numbers: number[], entryCount: number) => number | null>([
  ['sum', sum],
  ['min', numbers => (numbers.length ? numbers.reduce((least, number) => Math.min(least, number)) : null)],
  ['max', numbers => (numbers.length ? numbers.reduce((greatest, number) => Math.max(greatest, number)) : null)],
  ['avg', (numbers, entryCount) => entryCount && sum(numbers) / entryCount],
])

function isFilled(value: unknown): boolean {
  if (value == null || value === '') return false
  return typeof value !== 'object' || (Array.isArray(value) ? value : Object.keys(value)).length > 0
}

/** Whether a field counts as filled: a box only when it is ticked. */
export const makeFilledTest = (listElement: ListElement): ((value: unknown) => boolean) =>
  typeNameOf(listElement) === 'Checkbox' ? value => value === true : isFilled

function unknownAggregate(warning: string, id: unknown): Aggregate {
  console.warn(warning, id)
  return () => 0
}

function compileAggregate(listElement: ListElement, id: unknown): [key: string, Aggregate] {
  const readNumbers = makeNumbersReader(listElement)
  if (readNumbers) {
    const work = ofNumbers.get(id ?? 'sum')
    const key = `${listElement.uuid}_number_agg`
    return [
      key,
      work
        ? entries => work(readNumbers(entries), entries.length)
        : unknownAggregate('Unknown number aggregation:', id),
    ]
  }
  const key = `${listElement.uuid}_agg`
  if (id !== undefined && id !== 'empty' && id !== 'not_empty')
    return [key, unknownAggregate('Unknown aggregation:', id)]
  const column = getPrimaryColumn({ listElement })
  const holdsValue = makeFilledTest(listElement)
  const countsFilled = id !== 'empty'
  return [
    key,
    entries => entries.reduce((count, entry) => count + Number(holdsValue(entry[column]) === countsFilled), 0),
  ]
}

export function aggregateTable(
  list: ReadableList,
  {
    aggregate = {},
    filter,
    excludeListEntryUUIDs,
    ...scope
  }: BodyOf<'POST lists/:listAllId/entries/filter/table-aggregations'>,
): TableAggregations {
  const ids = aggregate as Record<string, unknown>
  const aggregates = list.elements
    .filter(({ uuid }) => ids[uuid] !== null)
    .map(element => compileAggregate(element, ids[element.uuid]))
  const read = (tree: typeof filter) => {
    // In one order on every side: sums of fractions depend on it.
    const entries = withoutEntries(findEntries(list, { ...scope, filter: tree }).slice(), excludeListEntryUUIDs)
    return {
      count: entries.length,
      figures: Object.fromEntries(aggregates.map(([key, work]) => [key, work(entries)])) as Aggregates,
    }
  }
  const before = read(null)
  const after = isFilterEmpty(filter) ? before : read(filter)
  const percentOf = (whole: number | null, key: string) =>
    whole ? Math.round(((after.figures[key] ?? 0) / whole) * 100 * 100) / 100 || 0 : 100
  return {
    aggregateBefore: before.figures,
    aggregateAfter: after.figures,
    aggregatePercent: mapValues(before.figures, percentOf),
    total: before.count,
    filteredTotal: after.count,
  }
}
