/**
 * `VirtualScrollerLogic`: the model of a grid of which only a window is rendered. It touches no page element.
 *
 * The view measures its scroll container, says how many rows and columns there are and how large, writes the scroll
 * position, and renders the rows and columns that the model names, where the model places them.
 */
import { type Observable, ObservableValue, peek, Scope } from '#client/core'
import { validateParameters } from '#shared/utils/validate'
import {
  type AxisSizes,
  makeAxis,
  offsetToBeInViewport,
  type RowRange,
  renderedRange,
  type ScrollIntoViewOptions,
  type VisibleRanges,
} from './axis'

/**
 * Sizes by index, either as a list with gaps or as pairs of index and size; null when there are
 * none.
 */
type Sizes$ = Observable<AxisSizes['sizes']>

/**
 * The observables stay the caller's: the model reads them and hands several back unchanged, but
 * writes to none. The plain numbers are read once, at creation, so changing them takes a new
 * model.
 */
export interface VirtualScrollerParameters {
  viewportWidth$: Observable<number>
  viewportHeight$: Observable<number>
  /** Absent or 0 on an axis that nobody scrolls. */
  columnWidth$: Observable<number | undefined>
  /**
   * The height of rows that have none of their own in rowHeights$.
   */
  rowHeight$: Observable<number | undefined>
  columnCount$: Observable<number>
  rowCount$: Observable<number>
  /** By index, over the default size. */
  rowHeights$?: Sizes$
  columnWidths$?: Sizes$
  preRenderRows?: number
  preRenderColumns?: number
  /**
   * Edges of the rendered range move outwards to multiples of this, so that small movements change
   * the range less often. With 5, rows 11 to 22 become 10 to 25.
   */
  preRenderRowsChunkSize?: number
  preRenderColumnsChunkSize?: number
  /**
   * Lets rows that were rendered stay for a while instead of leaving as soon as they are out of
   * sight, which spares work when people scroll back and forth.
   */
  cleanUpThresholdRows?: number
  cleanUpThresholdColumns?: number
}

/**
 * Checks for an observable and not just for an object, so that a plain number passed by mistake
 * fails at creation, with the parameter's name in the message.
 */
const observable = { type: 'object', customCheck: ObservableValue.isObservable } as const
const whole = (byDefault: number) => ({ type: 'number', default: byDefault }) as const
const parameters = {
  viewportWidth$: observable,
  viewportHeight$: observable,
  columnWidth$: observable,
  rowHeight$: observable,
  columnCount$: observable,
  rowCount$: observable,
  rowHeights$: { type: ['object', 'absent'] },
  columnWidths$: { type: ['object', 'absent'] },
  preRenderRows: whole(0),
  preRenderColumns: whole(0),
  preRenderRowsChunkSize: whole(1),
  preRenderColumnsChunkSize: whole(1),
  cleanUpThresholdRows: { type: ['number', 'absent'] },
  cleanUpThresholdColumns: { type: ['number', 'absent'] },
} as const

export interface Viewport {
  rows: VisibleRanges
  columns: VisibleRanges
}

export type VirtualScrollerLogic = ReturnType<typeof VirtualScrollerLogic>

/**
 * Validates the input, builds the same machinery once for rows and once for columns, and gives its
 * parts names for each direction. The axes share a scope but no state, so scrolling one leaves the
 * ranges of the other alone; they meet in viewport$, in scrolling$ and in the transforms.
 */
export function VirtualScrollerLogic(given: VirtualScrollerParameters) {
  // The cast to Required covers the defaults but not the entries that may be absent. Sizes and
  // clean-up thresholds are therefore taken from `given` below, where their type still says that
  // they can be undefined.
  const checked = validateParameters(given, parameters) as Required<VirtualScrollerParameters>
  const { viewportWidth$, viewportHeight$, columnWidth$, rowHeight$, columnCount$, rowCount$ } = given
  const scope = new Scope('VirtualScrollerLogic')

  const rows = makeScrolledAxis(scope, {
    viewportSize$: viewportHeight$,
    count$: rowCount$,
    defaultSize$: rowHeight$,
    sizes$: given.rowHeights$,
    preRender: checked.preRenderRows,
    chunkSize: checked.preRenderRowsChunkSize,
    cleanUpThreshold: given.cleanUpThresholdRows,
  })
  const columns = makeScrolledAxis(scope, {
    viewportSize$: viewportWidth$,
    count$: columnCount$,
    defaultSize$: columnWidth$,
    sizes$: given.columnWidths$,
    preRender: checked.preRenderColumns,
    chunkSize: checked.preRenderColumnsChunkSize,
    cleanUpThreshold: given.cleanUpThresholdColumns,
  })
  const place = (x: number, y: number) => `translate(${x}px,${y}px)`

  return {
    viewportWidth$,
    viewportHeight$,
    columnWidth$,
    rowHeight$,
    columnCount$,
    rowCount$,

    totalHeightOfRows$: rows.total$,
    totalWidthOfColumns$: columns.total$,
    canvasHeight$: rows.canvasSize$,
    canvasWidth$: columns.canvasSize$,
    maxScrollTop$: rows.maxScroll$,
    maxScrollLeft$: columns.maxScroll$,
    /** Written by whoever scrolls; always between 0 and the maximum. */
    scrollTop$: rows.scroll$,
    scrollLeft$: columns.scroll$,
    viewport$: scope.DistinctObservableValue(
      [rows.visible$, columns.visible$],
      (rows, columns): Viewport => ({ rows, columns }),
    ),
    firstRenderedRowIndex$: rows.firstRendered$,
    lastRenderedRowIndex$: rows.lastRendered$,
    totalRenderedRows$: rows.totalRendered$,
    firstRenderedColumnIndex$: columns.firstRendered$,
    lastRenderedColumnIndex$: columns.lastRendered$,
    totalRenderedColumns$: columns.totalRendered$,
    canvasOffsetTop$: rows.canvasOffset$,
    canvasOffsetLeft$: columns.canvasOffset$,
    scrolling$: scope.ComputedObservableValue(() => rows.isScrolling$.getValue() || columns.isScrolling$.getValue()),

    // Distance from the start of one row to the start of another, with the end exclusive: 0 to 2
    // adds up rows 0 and 1. It is a number for this moment and has to be asked for again after
    // sizes change.
    getOffsetY: (rowIndex: number, fromRowIndex = 0) => peek(rows.axis$).sum(fromRowIndex, rowIndex),
    getOffsetX: (columnIndex: number, fromColumnIndex = 0) => peek(columns.axis$).sum(fromColumnIndex, columnIndex),
    // Null for a position before the first row, or at or beyond the end of the last one.
    getRowIndex: (offsetY: number) => peek(rows.axis$).indexAt(offsetY),
    getColumnIndex: (offsetX: number) => peek(columns.axis$).indexAt(offsetX),

    /** For a cell that scrolls both ways, one in a frozen row, one in a frozen column. */
    getTransformFollowXY: (rowIndex: number, columnIndex: number) =>
      place(columns.positionOf(columnIndex), rows.positionOf(rowIndex)),
    // The row is frozen, so its offset ignores vertical scrolling while the column still moves.
    getTransformFollowX: (rowIndex: number, columnIndex: number) =>
      place(columns.positionOf(columnIndex), peek(rows.axis$).sum(0, rowIndex)),
    getTransformFollowY: (rowIndex: number, columnIndex: number) =>
      place(peek(columns.axis$).sum(0, columnIndex), rows.positionOf(rowIndex)),

    // Both ends count. The range can include rows that merely touch an edge and, in a window with
    // room to spare, indexes past the last row, so a true answer doesn't prove that the row
    // exists.
    isRowPartiallyVisible(rowIndex: number): boolean {
      const { firstIndex, lastIndex } = peek(rows.visible$).partiallyVisible
      return rowIndex >= firstIndex && rowIndex <= lastIndex
    },
    // Computes a position and leaves the writing to the caller. The result may lie outside the
    // scrollable range, such as -25 for row 0 with a padding of 25; scrollTop$ limits it once it
    // is written.
    getScrollTopForRowToBeInViewport: ({
      rowIndex,
      frozenRowCountTop = 0,
      frozenRowCountBottom = 0,
      padding = 0,
      minimalMovement = false,
    }: {
      rowIndex: number
      frozenRowCountTop?: number
      frozenRowCountBottom?: number
      padding?: number
      minimalMovement?: boolean
    }) =>
      rows.toBeInViewport(rowIndex, {
        frozenBefore: frozenRowCountTop,
        frozenAfter: frozenRowCountBottom,
        padding,
        minimalMovement,
      }),
    getScrollLeftForColumnToBeInViewport: ({
      columnIndex,
      frozenColumnCountLeft = 0,
      frozenColumnCountRight = 0,
      padding = 0,
      minimalMovement = false,
    }: {
      columnIndex: number
      frozenColumnCountLeft?: number
      frozenColumnCountRight?: number
      padding?: number
      minimalMovement?: boolean
    }) =>
      columns.toBeInViewport(columnIndex, {
        frozenBefore: frozenColumnCountLeft,
        frozenAfter: frozenColumnCountRight,
        padding,
        minimalMovement,
      }),

    // Ends what both axes registered in the scope. Later writes to a scroll position no longer
    // reach listeners of viewport$ or scrolling$.
    destroy: () => scope.end(),
  }
}

interface ScrolledAxis {
  viewportSize$: Observable<number>
  count$: Observable<number>
  defaultSize$: Observable<number | undefined>
  sizes$: Sizes$ | undefined
  preRender: number
  chunkSize: number
  cleanUpThreshold: number | undefined
}

/** For this long after its last movement an axis counts as scrolling, in milliseconds. */
const restsAfter = 100

/**
 * Everything follows from the inputs in one chain: sizes make the axis, its total makes the canvas
 * and the greatest scroll position, that limits the position, and the position decides what is
 * visible and then what is rendered. The remaining options go to renderedRange as they are.
 */
function makeScrolledAxis(scope: Scope, { viewportSize$, count$, defaultSize$, sizes$, ...options }: ScrolledAxis) {
  const axis$ = scope.ComputedObservableValue([count$, defaultSize$, sizes$], (count, defaultSize, sizes) =>
    makeAxis({ count, defaultSize, sizes }),
  )
  const total$ = scope.ComputedObservableValue(() => axis$.getValue().total)
  // At least as large as the viewport, so a short list still fills it: 50 of rows in a window of
  // 100 make a canvas of 100.
  const canvasSize$ = scope.ComputedObservableValue([total$, viewportSize$], (total, viewportSize) =>
    Math.max(total, viewportSize),
  )
  const maxScroll$ = scope.ComputedObservableValue([canvasSize$, viewportSize$], (canvasSize, viewportSize) =>
    Math.max(canvasSize - viewportSize, 0),
  )
  // Each write is limited on its way in: 5000 becomes 900 when that is the maximum. A maximum that
  // is NaN counts as 0. The limit is looked up at the moment of writing, so a maximum that falls
  // later needs the listener below.
  const scroll$ = ObservableValue.normalized(0, offset => Math.max(0, Math.min(offset, peek(maxScroll$) || 0)))
  // Content that shrinks pulls the position back.
  scope.own(maxScroll$.onChange(maxScroll => peek(scroll$) > maxScroll && scroll$.setValue(maxScroll)))

  // Distinct, so that movement within the same rows stops here and doesn't reach the rendered
  // range or the view.
  const visible$ = scope.DistinctObservableValue([axis$, scroll$, viewportSize$], (axis, scroll, viewportSize) =>
    axis.visible(scroll, viewportSize),
  )
  // Memory of this axis between two computations. It lets renderedRange keep rows at the end that
  // the window has left.
  let previousLast: number | undefined
  // The result depends on the previous run and not on the inputs alone. The old end must be read
  // before the new one replaces it. The count is needed as well, since visible ranges may run past
  // the last row.
  const rendered$ = scope.ComputedObservableValue([visible$, count$], (visible, count): RowRange => {
    const range = renderedRange(visible, count, options, previousLast)
    previousLast = range.lastIndex
    return range
  })

  return {
    axis$,
    total$,
    canvasSize$,
    maxScroll$,
    scroll$,
    visible$,
    firstRendered$: scope.ComputedObservableValue(() => rendered$.getValue().firstIndex),
    lastRendered$: scope.ComputedObservableValue(() => rendered$.getValue().lastIndex),
    totalRendered$: scope.ComputedObservableValue(() => rendered$.getValue().total),
    canvasOffset$: scope.ComputedObservableValue(() => axis$.getValue().sum(0, rendered$.getValue().firstIndex)),
    isScrolling$: followMovement(scope, scroll$),
    // Measured from the start of the viewport, so it is negative for a row that begins before it:
    // 67 - 100 = -33.
    positionOf: (index: number) => peek(axis$).sum(0, index) - peek(scroll$),
    toBeInViewport: (index: number, inView: ScrollIntoViewOptions) =>
      offsetToBeInViewport(peek(axis$), index, peek(scroll$), peek(viewportSize$), inView),
  }
}

/**
 * Turns single movements into a flag that stays up while they follow each other closely. Every
 * change of position cancels the pending end and starts the wait anew, so the flag drops once, 100
 * ms after the last one.
 */
function followMovement(scope: Scope, scroll$: Observable<number>): Observable<boolean> {
  const isScrolling$ = ObservableValue(false)
  // Does nothing until there is a timer to cancel, which spares the first movement a special case.
  let forget = () => {}
  const move = () => {
    // Without this, the timer of an earlier movement would lower the flag in the middle of
    // scrolling.
    forget()
    forget = scope.after(restsAfter, () => isScrolling$.setValue(false))
    isScrolling$.setValue(true)
  }
  scope.own(scroll$.onChange(move))
  // Others may listen but not write, since the timer here decides when the flag changes.
  return isScrolling$.readOnly()
}
