/**
 * What stands below the columns of a table and in the titles of its groups: sums, extremes and counts, kept up while
 * entries change.
 */
import { ControlService } from '#client/controls'
import type { ListEntry } from '#contract/entries'
import type { ListElement } from '#contract/lists'
import type { TableViewAggregationId } from '#shared/formats/aggregations'
import { makeFilledTest } from '#shared/queries/table-aggregations'
import type { EntryChanges } from '#shared/sorting/entry-changes'

export interface SummedColumn {
  element: ListElement
  kind: TableViewAggregationId
}
export type ColumnSums = ReturnType<typeof makeColumnSums>

/** Adds and takes away without a remainder: what rounding has cost is kept beside the sum. */
class ExactSum {
  #sum = 0
  #rest = 0
  add(value: number): void {
    const sum = this.#sum + value
    const part = sum - this.#sum
    this.#rest += this.#sum - (sum - part) + (value - part)
    this.#sum = sum
  }
  get value(): number {
    return this.#sum + this.#rest
  }
}

interface Figures {
  count: number
  filled: number
  numbers: number
  sum: ExactSum
}
const nothing = (): Figures => ({ count: 0, filled: 0, numbers: 0, sum: new ExactSum() })

/** `groupKeyOf`: the group of the first level that an entry belongs to. */
export function makeColumnSums(
  columns: readonly SummedColumn[],
  groupKeyOf: (entry: ListEntry) => string,
  /** By which the table is grouped. */
  elements: readonly ListElement[] = [],
) {
  const keys = columns.map(({ element }) => ControlService.getPrimaryKey(element))
  const isFilled = columns.map(({ element }) => makeFilledTest(element))
  /** By the key of a group of the first level, then by column. */
  let figures = new Map<string, Figures[]>()
  let present: readonly ListEntry[] = []
  const figuresOf = (groupKey: string) => {
    const known = figures.get(groupKey)
    if (known) return known
    const made = columns.map(nothing)
    figures.set(groupKey, made)
    return made
  }
  const numberOf = (entry: ListEntry, column: number): number | undefined => {
    const value = entry[keys[column] as keyof ListEntry] as unknown
    return typeof value === 'number' && Number.isFinite(value) ? value : undefined
  }
  function take(entry: ListEntry, way: 1 | -1): void {
    for (const [column, figure] of figuresOf(groupKeyOf(entry)).entries()) {
      const number = numberOf(entry, column)
      figure.count += way
      if (isFilled[column]?.(entry[keys[column] as keyof ListEntry])) figure.filled += way
      if (number === undefined) continue
      figure.numbers += way
      figure.sum.add(way * number)
    }
  }

  /** Nothing keeps it up: when the greatest goes, only all others know the next. */
  function extremeOf(column: number, isGreatest: boolean, groupKey: string | undefined): number | undefined {
    let extreme: number | undefined
    for (const entry of present) {
      if (groupKey !== undefined && groupKeyOf(entry) !== groupKey) continue
      const number = numberOf(entry, column)
      if (number === undefined) continue
      if (extreme === undefined || (isGreatest ? number > extreme : number < extreme)) extreme = number
    }
    return extreme
  }

  return {
    columns,
    elements,
    /** Without `changes` all is added up anew. */
    update(entries: readonly ListEntry[], changes: EntryChanges | null): void {
      present = entries
      if (!changes) figures = new Map()
      for (const entry of changes?.removed ?? []) take(entry, -1)
      for (const entry of changes?.added ?? entries) take(entry, 1)
    },
    /** Of one group of the first level, or of the whole table. Nothing where there are no numbers. */
    read(column: number, groupKey?: string): number | undefined {
      const kind = columns[column]?.kind
      const wanted = groupKey === undefined ? [...figures.values()] : [figures.get(groupKey) ?? columns.map(nothing)]
      const parts = wanted.map(each => each[column] as Figures)
      const total = (read: (figure: Figures) => number) => parts.reduce((sum, figure) => sum + read(figure), 0)
      const filled = total(figure => figure.filled)
      if (kind === 'not_empty') return filled
      if (kind === 'empty') return total(figure => figure.count) - filled
      // Whoever has no result yet has not got a nought, nor has what can't be worked out.
      const numbers = total(figure => figure.numbers)
      if (!numbers) return undefined
      const sum = total(figure => figure.sum.value)
      if (kind === 'sum') return sum
      if (kind === 'avg') return sum / numbers
      return extremeOf(column, kind === 'max', groupKey)
    },
  }
}
