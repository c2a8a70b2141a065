/** Columns are made wider at their far border, in the header. */
import { listenDuringPress, peek, type Scope, type Stop } from '#client/core'
import { getColumnIndexWithHoveredBorder, getRowDataFromPoint, type Point } from './hit-testing'
import type { TableController } from './table-controller'

/** From the start of a line, in the scroll container. */
export function pointIn(element: Element, { clientX, clientY }: Pick<PointerEvent, 'clientX' | 'clientY'>): Point {
  const { left, right, top } = element.getBoundingClientRect()
  const isFromRight = getComputedStyle(element).direction === 'rtl'
  return { x: isFromRight ? right - clientX : clientX - left, y: clientY - top }
}

/** For the table's scroll container. */
export const resizable =
  (scope: Scope, { scroller, rows$, columns$, frozenColumnCount$, heights, view, leastColumnWidth }: TableController) =>
  (element: HTMLElement): Stop => {
    const life = scope.child('resizing')
    const pointOf = (event: PointerEvent): Point => pointIn(element, event)
    const borderAt = (event: PointerEvent): number | null => {
      // It covers the border of a column that is scrolled below it.
      if ((event.target as Element).closest('.tavrik-table-view__new-column')) return null
      const point = pointOf(event)
      const columns = peek(columns$)
      const totalWidthOfFrozenColumns = scroller.getOffsetX(peek(frozenColumnCount$))
      const table = { scroller, rows: peek(rows$), columns, headerRowHeight: heights.header, totalWidthOfFrozenColumns }
      return getRowDataFromPoint(point, table)?.rowIndex === 0 ? getColumnIndexWithHoveredBorder(point, table) : null
    }

    life.listen<PointerEvent>(
      element,
      'pointermove',
      event => element.toggleAttribute('data-at-border', !event.buttons && borderAt(event) !== null),
      {
        passive: true,
      },
    )
    life.listen<PointerEvent>(
      element,
      'pointerdown',
      event => {
        const index = event.button === 0 ? borderAt(event) : null
        const column = index === null ? undefined : peek(columns$)[index]
        if (!column) return
        // The press is not meant for the header's menu, nor does it begin to scroll.
        event.preventDefault()
        event.stopPropagation()
        const gesture = life.child('gesture')
        const start = pointOf(event).x
        element.setAttribute('data-resizes', '')
        gesture.own(() => element.removeAttribute('data-resizes'))
        listenDuringPress<PointerEvent>(gesture, document, 'pointermove', moved => {
          const width = Math.max(column.width + pointOf(moved).x - start, leastColumnWidth)
          if (column.element) view.setWidthOfElement(column.element, `${width}px`)
          else view.extendSettings({ rowNumberColumnWidth: width })
        })
        // Its click would open the menu of the column. Outside of the window or by finger there is none.
        const letClickPass = listenDuringPress(life, document, 'click', click => click.stopPropagation(), {
          capture: true,
        })
        for (const end of ['pointerup', 'pointercancel']) {
          listenDuringPress(gesture, document, end, () => {
            gesture.end()
            life.after(0, letClickPass)
            void view.save()
          })
        }
      },
      { capture: true },
    )
    return () => life.end()
  }
