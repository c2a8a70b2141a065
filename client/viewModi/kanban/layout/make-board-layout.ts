/**
 * The places of the columns, sections and cells of a board, whatever these hold. `<BoardLayout>` renders it.
 *
 *     const layout = makeBoardLayout(scope, { columns$, sections$ })
 *
 * Without sections there is one, as high as the screen. Always true: only cells in sight are rendered, and those in
 * which somebody works or from which something is dragged.
 */
import { batch, type Observable, ObservableValue, peek, type Scope, tavrikIsOnMobilePhone, tween } from '#client/core'
import { VirtualScrollerLogic } from '#client/ui'
import { appearInSteps } from '#client/viewModi/framework'

export interface LayoutTrack {
  key: string
}

export interface BoardLayoutInputs<Column extends LayoutTrack, Section extends LayoutTrack> {
  columns$: Observable<readonly Column[]>
  sections$: Observable<readonly Section[]>
  /** In pixels. Absent where one section fills the screen. */
  heightOf?(section: Section, viewportHeight: number): number
  /** Something stands behind the last column, such as what adds one, and below the last section. */
  hasEnd$: Observable<boolean>
}

export interface BoardCellPlace<Column, Section> {
  /** Also names it for whoever looks for its element. */
  key: string
  column: Column
  section: Section
  columnIndex: number
  sectionIndex: number
  x: number
  y: number
  width: number
  height: number
}

/** In pixels, with the gap behind it. On a phone a part of the next column shows that there is one. */
const columnWidth = 268
const phoneColumn = { largest: 370, restOfScreen: 30 }
const scrollTime = 200
const heightOfEnd = 56
/** So far beyond the edges sections are rendered. */
const ahead = 80
/** Cells that are new in one frame: a whole column shows a dozen cards, a cell of a section a few. */
const maxNewCells = { withSections: 4, withoutSections: 1 }

export type BoardLayoutModel<Column extends LayoutTrack, Section extends LayoutTrack> = ReturnType<
  typeof makeBoardLayout<Column, Section>
>

export function makeBoardLayout<Column extends LayoutTrack, Section extends LayoutTrack>(
  scope: Scope,
  { columns$, sections$, heightOf, hasEnd$ }: BoardLayoutInputs<Column, Section>,
) {
  const viewport = { viewportWidth$: ObservableValue(0), viewportHeight$: ObservableValue(0) }
  const columnWidth$ = scope.ComputedObservableValue([viewport.viewportWidth$], width =>
    tavrikIsOnMobilePhone ? Math.min(Math.max(0, width - phoneColumn.restOfScreen), phoneColumn.largest) : columnWidth,
  )
  const rowHeights$ = scope.ComputedObservableValue(() => {
    const viewportHeight = viewport.viewportHeight$.getValue()
    if (!heightOf) return [viewportHeight]
    const heights = sections$.getValue().map(section => heightOf(section, viewportHeight))
    // On a phone the last section, too, can begin at the top.
    const rest = tavrikIsOnMobilePhone ? viewportHeight - (heights.at(-1) ?? viewportHeight) : 0
    const below = Math.max(rest, hasEnd$.getValue() ? heightOfEnd : 0)
    return below ? [...heights, below] : heights
  })
  const logic = VirtualScrollerLogic({
    ...viewport,
    columnWidth$,
    columnCount$: scope.ComputedObservableValue(() => columns$.getValue().length + Number(hasEnd$.getValue())),
    rowCount$: scope.ComputedObservableValue(() => rowHeights$.getValue().length),
    rowHeight$: ObservableValue<number | undefined>(300),
    rowHeights$: rowHeights$ as never,
  })
  scope.own(logic.destroy)

  /** Cells that stay rendered wherever the board is scrolled. */
  const inUse$ = ObservableValue<readonly string[]>([])
  const keyOf = (column: Column, section: Section) => `${section.key}/${column.key}`

  /** Which sections are in sight, both included. Their heights differ much. */
  const shownSections$ = scope.DistinctObservableValue(() => {
    const heights = rowHeights$.getValue()
    const top = logic.scrollTop$.getValue() - ahead
    const bottom = logic.scrollTop$.getValue() + viewport.viewportHeight$.getValue() + ahead
    let [y, first, last] = [0, heights.length, -1]
    for (const [index, height] of heights.entries()) {
      if (y + height > top && y < bottom) {
        first = Math.min(first, index)
        last = index
      }
      y += height
    }
    return { first, last }
  })

  const cellsInSight$ = scope.ComputedObservableValue((): BoardCellPlace<Column, Section>[] => {
    const columns = columns$.getValue()
    const sections = sections$.getValue()
    const inUse = inUse$.getValue()
    const left = logic.firstRenderedColumnIndex$.getValue()
    const right = logic.lastRenderedColumnIndex$.getValue()
    const { first, last } = shownSections$.getValue()
    const width = columnWidth$.getValue()
    const heights = rowHeights$.getValue()
    let y = 0
    return sections.flatMap((section, sectionIndex) => {
      const height = heights[sectionIndex] ?? 0
      const start = y
      y += height
      return columns.flatMap((column, columnIndex) => {
        const key = keyOf(column, section)
        const isInSight =
          columnIndex >= left && columnIndex <= right && sectionIndex >= first && sectionIndex <= last && height > 0
        if (!isInSight && !inUse.includes(key)) return []
        return { key, column, section, columnIndex, sectionIndex, x: columnIndex * width, y: start, width, height }
      })
    })
  })
  const cells$ = appearInSteps(scope, cellsInSight$, {
    keyOf: ({ key }) => key,
    mostPerFrame: heightOf ? maxNewCells.withSections : maxNewCells.withoutSections,
  })

  return {
    viewport,
    logic,
    columns$,
    sections$,
    hasEnd$,
    columnWidth$,
    rowHeights$,
    cells$,
    shownSections$,
    hasSections: heightOf !== undefined,
    keepRendered(keys: readonly string[]): void {
      if (keys.join() !== peek(inUse$).join()) inUse$.setValue(keys)
    },
    keyOf,
    /** By the shortest way; on a phone to the start of the column, as a swipe does. */
    async scrollTo({ columnIndex, sectionIndex = 0 }: { columnIndex: number; sectionIndex?: number }): Promise<void> {
      const to = () => ({
        left: logic.getScrollLeftForColumnToBeInViewport({ columnIndex, minimalMovement: !tavrikIsOnMobilePhone }),
        top: logic.getScrollTopForRowToBeInViewport({ rowIndex: sectionIndex, minimalMovement: true }),
      })
      const fromLeft = peek(logic.scrollLeft$)
      const fromTop = peek(logic.scrollTop$)
      const target = to()
      if (target.left === fromLeft && target.top === fromTop) return
      await tween({
        from: 0,
        to: 1,
        duration: scrollTime,
        onTick: part =>
          batch(() => {
            logic.scrollLeft$.setValue(fromLeft + (target.left - fromLeft) * part)
            logic.scrollTop$.setValue(fromTop + (target.top - fromTop) * part)
          }),
      })
    },
  }
}
