/**
 * The model of a long column of rows that are as high as what they hold. `<VirtualScroller>` renders it.
 *
 *     const scroller = makeVirtualScroller(scope, { rows$, rowHeight: 40 })
 *
 * Inserting, removing and moving rows is a change of `rows$`. Always true: what people look at, and above all the row
 * that they type in, stays where it is when rows above it come, go or grow.
 */
import { batch, directive, isTypingIn, type Observable, ObservableValue, peek, type Scope, tween } from '#client/core'
import { holdPosition } from './held-position'
import { nativeScrolling } from './native-scrolling'
import { findRowNear, type HeldRow, type RowSource, withHeldRow } from './row-source'
import { type RowMeasuring, rowKeyAround } from './virtual-rows'
import { VirtualScrollerLogic } from './virtual-scroller-logic'

export interface VirtualScrollerOptions<T> {
  rows$: Observable<RowSource<T>>
  /** In pixels, of rows that were never in the page. */
  rowHeight: number
  /** So many are rendered beyond each edge. */
  preRenderRows?: number
}

export interface ScrollTo {
  rowIndex: number
  /** Stays where it is when the row is in sight already. */
  minimalMovement?: boolean
  /** In milliseconds. */
  animationDuration?: number
  /** Kept free around the row. */
  padding?: number
}

export type VirtualScrollerModel<T extends object> = ReturnType<typeof makeVirtualScroller<T>>

export function makeVirtualScroller<T extends object>(
  scope: Scope,
  { rows$: given$, rowHeight, preRenderRows = 3 }: VirtualScrollerOptions<T>,
) {
  const viewport = { viewportWidth$: ObservableValue(0), viewportHeight$: ObservableValue(0) }
  /** Those that were given, with the held one where it would land. */
  const rows$ = ObservableValue(peek(given$))
  let held: HeldRow<T> | null = null
  const known = new Map<string, number>()
  const heights$ = ObservableValue<(number | undefined)[] | null>(null)
  const logic = VirtualScrollerLogic({
    ...viewport,
    columnWidth$: ObservableValue<number | undefined>(undefined),
    columnCount$: ObservableValue(0),
    rowHeight$: ObservableValue<number | undefined>(rowHeight),
    rowHeights$: heights$,
    rowCount$: scope.ComputedObservableValue(() => rows$.getValue().length),
    preRenderRows,
  })
  scope.own(logic.destroy)

  let element: HTMLElement | null = null
  /** Where somebody wanted to go: the rows above it were never measured, and would push it away. */
  let target: { key: string; top: number } | undefined
  const isAtTarget = () => target !== undefined && Math.abs(target.top - peek(logic.scrollTop$)) < 1
  const findKeyInUse = () => {
    if (isAtTarget()) return target?.key
    const focused = document.activeElement
    // A task that was ticked off has the focus, too, and goes to the others that are done: nobody wants to go with it.
    return isTypingIn(focused) && element?.contains(focused) ? rowKeyAround(focused) : undefined
  }
  const keepInPlace = (change: () => void) => {
    if (!isAtTarget()) target = undefined
    holdPosition({ scroller: logic, getRows: () => peek(rows$), findKeyInUse }, change)
    if (target) target.top = peek(logic.scrollTop$)
  }

  function show(): void {
    const rows = held ? withHeldRow(peek(given$), held) : peek(given$)
    batch(() => {
      rows$.setValue(rows)
      if (known.size) heights$.setValue(heightsOf(rows))
    })
  }
  const heightsOf = (rows: RowSource<T>) =>
    Array.from({ length: rows.length }, (_, index) => {
      const row = rows.at(index)
      return row && known.get(rows.keyOf(row))
    })
  scope.own(
    given$.onChange(() => {
      target = undefined
      keepInPlace(show)
    }),
  )

  const measuring: RowMeasuring = {
    heights$,
    take(measured) {
      const rows = peek(rows$)
      const heights = peek(heights$) ?? []
      const first = peek(logic.firstRenderedRowIndex$)
      const changes: [index: number, height: number][] = []
      for (const [key, height] of measured) {
        known.set(key, height)
        const index = findRowNear(rows, key, first)
        if (index >= 0 && height !== (heights[index] ?? rowHeight)) changes.push([index, height])
      }
      if (!changes.length) return
      keepInPlace(() => {
        for (const [index, height] of changes) heights[index] = height
        heights$.setValue(heights)
      })
    },
  }

  function offsetFor({ rowIndex, minimalMovement = false, padding = 0 }: ScrollTo): number {
    const wanted = logic.getScrollTopForRowToBeInViewport({ rowIndex, minimalMovement, padding })
    return Math.max(0, Math.min(wanted, peek(logic.maxScrollTop$)))
  }
  async function scrollTo(to: ScrollTo): Promise<void> {
    const row = peek(rows$).at(to.rowIndex)
    if (to.animationDuration) {
      const from = peek(logic.scrollTop$)
      // Asked for anew in each frame: what comes into sight on the way is measured.
      await tween({
        from: 0,
        to: 1,
        duration: to.animationDuration,
        onTick: part => logic.scrollTop$.setValue(from + (offsetFor(to) - from) * part),
      })
    }
    const top = offsetFor(to)
    batch(() => logic.scrollTop$.setValue(top))
    target = row && { key: peek(rows$).keyOf(row), top }
  }

  return {
    logic,
    rows$: rows$.readOnly(),
    /** Without a held row among them. */
    source: () => peek(given$),
    onSourceChange: (observer: () => void) => given$.onChange(observer),
    findRow(key: string | undefined): T | undefined {
      const rows = peek(rows$)
      return key === undefined ? undefined : rows.at(findRowNear(rows, key, peek(logic.firstRenderedRowIndex$)))
    },
    /** While its row is in the page. */
    findElement: (key: string): HTMLElement | undefined =>
      [...(element?.querySelectorAll<HTMLElement>('.ui-virtual-rows__row') ?? [])].find(
        row => rowKeyAround(row) === key,
      ),
    /** Shows a row where it would land. The others make room at once. */
    hold(row: HeldRow<T> | null): void {
      if (row === held) return
      held = row
      show()
    },
    measuring,
    scrollTo,
    getElement: () => element,
    attach: directive(nativeScrolling(scope, logic, viewport), (scrolled: HTMLElement) => {
      element = scrolled
      return () => {
        element = null
      }
    }),
  }
}
