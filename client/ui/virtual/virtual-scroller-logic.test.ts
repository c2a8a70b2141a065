/*
 * Checks the model behind a virtual scroller with plain numbers, without a page. A helper builds
 * the model from observables with defaults; tests then write a scroll position or change an input
 * and read back the ranges, offsets and flags derived from it. The arithmetic of an axis is also
 * compared with a slow count over 300 random cases, which gives the faster lookup an independent
 * answer to match. Timers are faked where the end of scrolling matters.
 */
import { beforeEach, describe, expect, test, vi } from 'vitest'
import { ObservableValue } from '#client/core'
import { makeRandom } from '#shared/utils/random'
import { type AxisSizes, makeAxis } from './axis'
import { VirtualScrollerLogic, type VirtualScrollerParameters } from './virtual-scroller-logic'

interface Input {
  height?: number
  rowHeight?: number
  rows?: number
  rowHeights?: (number | null)[] | null
  options?: Partial<VirtualScrollerParameters>
}

/**
 * Options are spread last, so a test can replace an observable built here or add settings. By
 * default the window is 200 high over 100 rows of 40: 4000 of content, and a greatest scroll
 * position of 3800.
 */
function makeModel({ height = 200, rowHeight = 40, rows = 100, rowHeights = null, options }: Input = {}) {
  const rowCount$ = ObservableValue(rows)
  const rowHeights$ = ObservableValue<(number | null)[] | null>(rowHeights)
  const model = VirtualScrollerLogic({
    viewportWidth$: ObservableValue(300),
    viewportHeight$: ObservableValue(height),
    columnWidth$: ObservableValue<number | undefined>(100),
    columnCount$: ObservableValue(8),
    rowHeight$: ObservableValue<number | undefined>(rowHeight),
    rowCount$,
    rowHeights$,
    ...options,
  })
  // Flattens both row ranges into six numbers: first, last and total of the completely visible
  // rows, then of the partially visible ones. Both ends are inclusive.
  const visible = () => {
    const { completelyVisible: completely, partiallyVisible: partially } = model.viewport$.getValue().rows
    return [
      completely.firstIndex,
      completely.lastIndex,
      completely.total,
      partially.firstIndex,
      partially.lastIndex,
      partially.total,
    ]
  }
  const rendered = () => [
    model.firstRenderedRowIndex$.getValue(),
    model.lastRenderedRowIndex$.getValue(),
    model.totalRenderedRows$.getValue(),
  ]
  return { model, rowCount$, rowHeights$, visible, rendered }
}

const tens = Array.from({ length: 10 }, () => 10)

describe('what a window shows', () => {
  // With equal rows a range may run past the last row: 120 of room over a single row of 50 gives
  // rows 0 to 2. In the last case row 0 is 30 tall and the others 10, so row 48 begins at 30 + 47
  // * 10 = 500, and rows 48 and 49 fill the window. Rows 47 and 50 merely touch its edges, yet
  // count as partially visible.
  test.each<[string, Input, number, number[]]>([
    ['equal rows, cut at both edges', { rowHeight: 50, height: 120 }, 30, [1, 2, 2, 0, 2, 3]],
    ['equal rows, more room than rows', { rowHeight: 50, height: 120, rows: 1 }, 0, [0, 1, 2, 0, 2, 3]],
    [
      'rows of their own height, from the start',
      { rowHeight: 10, height: 25, rows: 10, rowHeights: tens },
      0,
      [0, 2, 3, 0, 3, 4],
    ],
    [
      'rows of their own height, from the edge of one',
      { rowHeight: 10, height: 25, rows: 10, rowHeights: tens },
      20,
      [2, 4, 3, 1, 5, 5],
    ],
    [
      'beyond those whose height is known',
      { rowHeight: 10, height: 20, rows: 100, rowHeights: [30] },
      500,
      [48, 49, 2, 47, 50, 4],
    ],
  ])('%s', (_case, given, scrollTop, expected) => {
    const { model, visible } = makeModel(given)
    model.scrollTop$.setValue(scrollTop)
    expect(visible()).toEqual(expected)
  })

  // In the chunk case the window from 120 to 210 shows rows 12 to 20; with a row more around them,
  // the edges move outwards to multiples of 5, which gives 10 and 25. Without rows the range is 0
  // to -1, so that a loop over it does nothing.
  test.each<[string, Input, number, number[]]>([
    ['with rows beyond the edges', { rowHeight: 50, height: 120, options: { preRenderRows: 4 } }, 30, [0, 7, 8]],
    [
      'in chunks',
      { rowHeight: 10, height: 90, options: { preRenderRows: 1, preRenderRowsChunkSize: 5 } },
      120,
      [10, 25, 16],
    ],
    ['of no rows', { rows: 0 }, 0, [0, -1, 0]],
  ])('rendered %s', (_case, given, scrollTop, expected) => {
    const { model, rendered } = makeModel(given)
    model.scrollTop$.setValue(scrollTop)
    expect(rendered()).toEqual(expected)
    // The canvas starts where the first rendered row does: row 10 at a height of 10 gives 100. The
    // 40 has to match the default height in makeModel.
    expect(model.canvasOffsetTop$.getValue()).toBe((expected[0] ?? 0) * (given.rowHeight ?? 40))
  })

  // The order of these steps matters, because a range depends on the one before it. Row 40 stays
  // the last one after the way back to 0, although the window there ends at 100. At 800 the end
  // moves to 90, and the rows before 40 go, 50 back from the end.
  test('up to a threshold, rows that were rendered stay', () => {
    const { model, rendered } = makeModel({ rowHeight: 10, height: 100, options: { cleanUpThresholdRows: 50 } })
    model.scrollTop$.setValue(300)
    expect(rendered()).toEqual([0, 40, 41])
    model.scrollTop$.setValue(0)
    expect(rendered()).toEqual([0, 40, 41])
    model.scrollTop$.setValue(800)
    expect(rendered()).toEqual([40, 90, 51])
  })
})

/** What the model stands for, step by step as people would count it. */
function countVisible({ count, defaultSize = 0, sizes }: AxisSizes, scroll: number, viewport: number) {
  // Null, 0 and an index past the end of the list all fall back to the default size.
  const sizeAt = (index: number) => (sizes as readonly number[] | null)?.[index] || defaultSize
  // These estimates from the default size remain where a loop below has nothing to do: the first
  // loop at scroll 0, the second when the rows end before the window begins.
  let [firstCompletely, lastCompletely] = [
    Math.ceil(scroll / defaultSize),
    Math.floor((scroll + viewport) / defaultSize) - 1,
  ]
  let [firstPartially, lastPartially] = [0, Math.ceil((scroll + viewport) / defaultSize) - 1]
  let [sum, index] = [0, 0]
  // Passes the rows before the window. With rows of 10 and a scroll of 20 it stops at a sum of 20,
  // with row 1 as the first partial and row 2 as the first complete one.
  while (sum < scroll && index < count) {
    firstCompletely = firstPartially = index
    sum += sizeAt(index++)
    if (sum >= scroll) firstCompletely = index
  }
  // Goes on through the window. With 25 of room it takes rows 2, 3 and 4, reaches a sum of 50, and
  // names row 5 as the last partial one. That index can equal the count.
  while (sum - scroll < viewport && index < count) {
    lastCompletely = lastPartially = index
    sum += sizeAt(index++)
    if (sum - scroll >= viewport) lastPartially = index
  }
  return [firstCompletely, lastCompletely, firstPartially, lastPartially]
}

test('rows of any heights are found as by counting', () => {
  const { below, next } = makeRandom(7)
  for (let run = 0; run < 300; run++) {
    const count = below(30)
    // The list may be shorter or longer than the count, with gaps in it. Quarters are exact in
    // floating point, so sums can be compared without tolerance.
    const sizes = Array.from({ length: below(count + 3) }, () => (next() < 0.2 ? null : below(60) / 4))
    const given = { count, sizes, defaultSize: 1 + below(20) }
    const axis = makeAxis(given)
    const scroll = below(400) / 4
    const viewport = below(300) / 4
    const { completelyVisible: completely, partiallyVisible: partially } = axis.visible(scroll, viewport)
    const found = [completely.firstIndex, completely.lastIndex, partially.firstIndex, partially.lastIndex]
    expect(found, JSON.stringify({ given, scroll, viewport })).toEqual(countVisible(given, scroll, viewport))
    // The same sizes in their other form, as pairs of index and size. Gaps and zeros are left out,
    // which must change nothing, since both mean the default size.
    const indexes = Array.from({ length: count }, (_, index) => index).filter(index => sizes[index])
    const few = makeAxis({ ...given, sizes: { indexes, sizes: indexes.map(index => sizes[index] as number) } })
    expect(few.visible(scroll, viewport)).toEqual(axis.visible(scroll, viewport))
    expect([few.total, few.indexAt(scroll)]).toEqual([axis.total, axis.indexAt(scroll)])
    const index = axis.indexAt(scroll)
    // No row lies at or after the total. Otherwise the row found begins at or before the position
    // and ends after it, so a shared edge belongs to the later row.
    if (index === null) expect(scroll).toBeGreaterThanOrEqual(axis.total)
    else expect([axis.sum(0, index) <= scroll, axis.sum(0, index + 1) > scroll]).toEqual([true, true])
  }
})

test.each([
  ['equal rows', null],
  ['rows of their own height', [10, 10, 10]],
])('the row at a place, among %s', (_case, rowHeights) => {
  const { model } = makeModel({ rowHeight: 10, rows: 3, rowHeights })
  expect([-1, 0, 9.5, 10, 30].map(model.getRowIndex)).toEqual([null, 0, 0, 1, null])
})

describe('the scroll position', () => {
  test('stays within the content, also when that shrinks', () => {
    const { model, rowCount$ } = makeModel({ rowHeight: 10, height: 100 })
    model.scrollTop$.setValue(5000)
    expect(model.scrollTop$.getValue()).toBe(900)
    rowCount$.setValue(50)
    expect(model.scrollTop$.getValue()).toBe(400)
    rowCount$.setValue(5)
    // Five rows make 50, but the canvas still fills the window of 100, which leaves nothing to
    // scroll.
    expect([model.canvasHeight$.getValue(), model.maxScrollTop$.getValue(), model.scrollTop$.getValue()]).toEqual([
      100, 0, 0,
    ])
    model.scrollTop$.setValue(30)
    expect(model.scrollTop$.getValue()).toBe(0)
  })

  test.each([
    [0, 305],
    [400, 335],
    [320, 320],
  ])('from %i a row comes into view at %i, between frozen rows', (scrollTop, expected) => {
    const { model } = makeModel()
    model.scrollTop$.setValue(scrollTop)
    // Row 10 spans 400 to 440. Coming from above, its lower edge needs 440 + 40 + 25 - 200 = 305;
    // from below, its top needs 400 - 40 - 25 = 335. At 320 it already lies between the two, so
    // nothing moves.
    const inView = { rowIndex: 10, frozenRowCountTop: 1, frozenRowCountBottom: 1, padding: 25, minimalMovement: true }
    expect(model.getScrollTopForRowToBeInViewport(inView)).toBe(expected)
  })

  test('to its top when nothing else is asked for, and when it is too tall', () => {
    const { model } = makeModel({ rowHeights: [40, 500, 40] })
    // The answer isn't limited to the scrollable range; that happens when it is written to
    // scrollTop$.
    expect(model.getScrollTopForRowToBeInViewport({ rowIndex: 0, padding: 25 })).toBe(-25)
    for (const scrollTop of [100, 0]) {
      model.scrollTop$.setValue(scrollTop)
      expect(model.getScrollTopForRowToBeInViewport({ rowIndex: 1, minimalMovement: true })).toBe(40)
    }
  })

  test('places cells, those of frozen rows and columns too', () => {
    const { model } = makeModel({ rowHeight: 33.5 })
    model.scrollTop$.setValue(100)
    model.scrollLeft$.setValue(50)
    // Row 2 begins at 67, less 100 of scrolling; column 3 at 300, less 50. A frozen row or column
    // keeps its own offset without that subtraction.
    expect(model.getTransformFollowXY(2, 3)).toBe('translate(250px,-33px)')
    expect(model.getTransformFollowX(1, 3)).toBe('translate(250px,33.5px)')
    expect(model.getTransformFollowY(2, 0)).toBe('translate(0px,-33px)')
  })
})

describe('who hears of it', () => {
  beforeEach(() => {
    // Vitest calls the returned function after each test, which brings the real timers back.
    vi.useFakeTimers()
    return () => vi.useRealTimers()
  })

  test('of the window only when it shows something else, of scrolling until 100 ms after the last movement', () => {
    const { model } = makeModel()
    const windows = vi.fn()
    const flags: boolean[] = []
    model.viewport$.onChange(windows)
    model.scrolling$.onChange(isScrolling => flags.push(isScrolling))
    model.scrollTop$.setValue(10)
    model.scrollTop$.setValue(20)
    // At 10 and at 20 the same rows are in sight, 1 to 4 completely and 0 to 5 partially, so the
    // second step is no news.
    expect(windows).toHaveBeenCalledTimes(1)
    vi.advanceTimersByTime(99)
    expect(flags).toEqual([true])
    vi.advanceTimersByTime(1)
    // Writing the position it already has is no movement and must not raise the flag again.
    model.scrollTop$.setValue(20)
    expect(flags).toEqual([true, false])
    model.destroy()
    model.scrollTop$.setValue(2000)
    expect([windows.mock.calls.length, flags.length]).toEqual([1, 2])
  })
})

test('an axis that nobody scrolls does not disturb the other one', () => {
  const { model, rendered } = makeModel({ options: { columnWidth$: ObservableValue<number | undefined>(undefined) } })
  model.scrollTop$.setValue(80)
  expect(rendered()).toEqual([2, 7, 6])
  expect(model.scrollLeft$.getValue()).toBe(0)
})

test('what is no observable is refused', () => {
  expect(() => makeModel({ options: { rowCount$: 5 as never } })).toThrow('rowCount$')
})
