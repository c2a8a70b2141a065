/**
 * The rows of a long list that somebody else keeps, such as the server: loaded by ranges, when they come into sight.
 *
 *     const adapter = DataAdapter(scope, { keyOf, loadRange: async ({ start, count }) => ({ rows, total }) })
 *     adapter.show(first, last)
 *
 * Always true: what is on show is of one moment. After `reload` the old rows stay until the new ones are there, and the
 * rest is loaded anew when somebody looks at it.
 */
import { isEqual } from 'es-toolkit'
import { type Observable, ObservableValue, peek, type Scope } from '#client/core'

export interface LoadedRange<T> {
  /** From the start that was asked for; fewer at the end of the list. */
  rows: readonly T[]
  /** Of all rows there are. */
  total: number
}

export interface DataAdapterOptions<T> {
  loadRange(range: { start: number; count: number }): Promise<LoadedRange<T>>
  keyOf(row: T): string
  /** So many are loaded at a time. */
  rangeSize?: number
}

export interface LoadedRows<T> {
  readonly total: number
  /** Nothing until it is loaded. */
  at(index: number): T | undefined
  /** -1 for a row that is not loaded. */
  placeOf(key: string): number
}

export interface DataAdapter<T> {
  readonly rows$: Observable<LoadedRows<T>>
  readonly isFirstLoadDone$: Observable<boolean>
  /** Why the rows in sight could not be loaded. What is there stays. */
  readonly error$: Observable<unknown>
  /** Loads what is missing of these, both included. */
  show(first: number, last: number): void
  reload(): void
}

/** Small lists come as a whole, and so there is always something to hold on to when rows above come and go. */
const usualRange = 100
/** Servers refuse to answer with more. */
const maxAnswerLength = 5000

export function DataAdapter<T>(
  scope: Scope,
  { loadRange, keyOf, rangeSize = usualRange }: DataAdapterOptions<T>,
): DataAdapter<T> {
  let ranges = new Map<number, readonly T[]>()
  let total = 0
  let wanted = { first: 0, last: 0 }
  let isRunning = false
  let isOutdated = true
  const isFirstLoadDone$ = ObservableValue(false)
  const error$ = ObservableValue<unknown>(undefined)
  const rows$ = ObservableValue(view())

  function view(): LoadedRows<T> {
    const held = ranges
    const length = total
    return {
      total: length,
      at: index => held.get(Math.floor(index / rangeSize))?.[index % rangeSize],
      placeOf(key) {
        for (const [range, rows] of held) {
          const place = rows.findIndex(row => keyOf(row) === key)
          if (place >= 0) return range * rangeSize + place
        }
        return -1
      },
    }
  }

  /** The ranges that are missing in sight, or all in sight when they are outdated. */
  function nextRange(): { start: number; count: number } | undefined {
    const last = Math.max(0, Math.min(wanted.last, total - 1))
    const inSight: number[] = []
    for (
      let range = Math.floor(Math.min(wanted.first, last) / rangeSize);
      range <= Math.floor(last / rangeSize);
      range++
    ) {
      if (isOutdated || !ranges.has(range)) inSight.push(range)
    }
    const from = inSight[0]
    const to = inSight.at(-1)
    if (from === undefined || to === undefined) return undefined
    return { start: from * rangeSize, count: Math.min((to - from + 1) * rangeSize, maxAnswerLength) }
  }

  /** Records that stayed as they were stay the same, so that nothing is rendered anew for them. */
  function keepKnown(rows: readonly T[]): readonly T[] {
    const known = new Map([...ranges.values()].flat().map(row => [keyOf(row), row]))
    return rows.map(row => {
      const present = known.get(keyOf(row))
      return present !== undefined && isEqual(present, row) ? present : row
    })
  }

  function take({ start, count }: { start: number; count: number }, answer: LoadedRange<T>, isAnew: boolean): void {
    const rows = keepKnown(answer.rows)
    if (isAnew) ranges = new Map()
    else ranges = new Map(ranges)
    for (let from = 0; from < count; from += rangeSize) {
      ranges.set((start + from) / rangeSize, rows.slice(from, from + rangeSize))
    }
    total = answer.total
    rows$.setValue(view())
  }

  /** Where the rows in sight have gone when none of them is in the answer: as far as the list has grown. */
  const isLost = ({ rows }: LoadedRange<T>) => {
    const keys = new Set(rows.map(keyOf))
    const seen: T[] = []
    for (let index = wanted.first; index <= wanted.last && seen.length < 20; index++) {
      const row = peek(rows$).at(index)
      if (row !== undefined) seen.push(row)
    }
    return seen.length > 0 && !seen.some(row => keys.has(keyOf(row)))
  }

  async function run(): Promise<void> {
    if (isRunning || scope.isEnded) return
    isRunning = true
    try {
      for (let range = nextRange(); range && !scope.isEnded; range = nextRange()) {
        const isAnew = isOutdated
        isOutdated = false
        let answer = await loadRange(range)
        const growth = answer.total - total
        if (isAnew && total > 0 && growth !== 0 && isLost(answer)) {
          const start = Math.max(0, Math.floor((range.start + growth) / rangeSize) * rangeSize)
          const elsewhere = { start, count: range.count + rangeSize }
          const other = await loadRange(elsewhere)
          if (!isLost(other)) [range, answer] = [elsewhere, other]
        }
        if (scope.isEnded) return
        take(range, answer, isAnew)
        error$.setValue(undefined)
        isFirstLoadDone$.setValue(true)
      }
    } catch (error) {
      isOutdated = true
      if (!scope.isEnded) error$.setValue(error)
    } finally {
      isRunning = false
    }
  }

  return {
    rows$: rows$.readOnly(),
    isFirstLoadDone$: isFirstLoadDone$.readOnly(),
    error$: error$.readOnly(),
    show(first, last) {
      wanted = { first, last }
      // What failed is tried again when somebody asks for it.
      if (peek(error$) === undefined) void run()
    },
    reload() {
      isOutdated = true
      error$.setValue(undefined)
      void run()
    },
  }
}
