/** Columns are dragged by their headers. The others make room while the pointer passes. */
import { peek, type Scope, type Stop } from '#client/core'
import { type Drag, type DragHandlers, dragging, followWithCopy, scrollAtEdges } from '#client/ui'
import { getColumnDataFromPoint } from './hit-testing'
import { pointIn } from './resizing'
import type { TableController } from './table-controller'

/** For the table's scroll container. */
export const columnDragging =
  (scope: Scope, table: TableController) =>
  (element: HTMLElement): Stop => {
    const { columns$, frozenColumnCount$, scroller, rows$, heights } = table
    const indexOf = (uuid: string) => peek(columns$).findIndex(({ key }) => key === uuid)
    // The row numbers stand first where they are shown and have no field, so this is 1 with them
    // and 0 without: the leftmost place that a dragged column can take.
    const first = () => peek(columns$).findIndex(column => column.element)

    function start(drag: Drag): DragHandlers | undefined {
      const uuid = drag.element.dataset.header
      if (uuid === undefined) return undefined
      const began = indexOf(uuid)
      // The index is the one the column has after the move. Among row-number, a, b and c, taking a
      // to index 2 leaves row-number, b and c as the others, so b at index 1 becomes the anchor
      // behind which a is tried. At the first place no field comes before it, and the anchor is
      // undefined.
      const goTo = (index: number): void => {
        const others = peek(columns$).filter(({ key }) => key !== uuid)
        if (index < first() || index > others.length || index === indexOf(uuid)) return
        table.tryColumn(uuid, others[index - 1]?.element?.uuid)
        drag.tell(table.placeOfColumn(index - first()))
      }
      drag.scope.own(table.forgetTriedColumn)
      if (drag.by !== 'keys') {
        followWithCopy(drag, { axis: 'x' })
        scrollAtEdges(drag, { within: () => element })
      }
      return {
        onMove({ x, y }) {
          if (drag.by === 'keys') return
          const point = pointIn(element, { clientX: x, clientY: y })
          const totalWidthOfFrozenColumns = scroller.getOffsetX(peek(frozenColumnCount$))
          const found = getColumnDataFromPoint(point, {
            scroller,
            columns: peek(columns$),
            rows: peek(rows$),
            totalWidthOfFrozenColumns,
            headerRowHeight: heights.header,
          })
          const present = indexOf(uuid)
          if (!found || found.columnIndex === present) return
          // A wide neighbour changes places once the pointer is past its middle: else the two would flicker.
          const isPast = found.percentageCursorPositionInColumn > 0.5 === found.columnIndex > present
          // Dragged from index 2, the column takes index 3 only past the middle of that neighbour,
          // and index 1 only while the pointer is not past the middle of that one.
          if (isPast) goTo(found.columnIndex)
        },
        onStep({ x }) {
          // A step without a sideways part has an x of 0 and moves nothing.
          if (x) goTo(indexOf(uuid) + x)
          return undefined
        },
        // A column that is back at its starting index ends like a cancelled drag, so no unchanged
        // order is kept.
        onDrop: () => (indexOf(uuid) === began ? table.forgetTriedColumn() : table.keepColumn()),
        onCancel: table.forgetTriedColumn,
      }
    }
    return dragging(scope, { draggable: '[data-header]', start })(element)
  }
