/** Columns are dragged by their heads, and sections by their titles. The others make room while the pointer passes. */
import { type Observable, peek, type Scope, type Stop } from '#client/core'
import { type Drag, type DragHandlers, dragging, followWithCopy, scrollAtEdges } from '#client/ui'
import type { BoardLayoutModel, LayoutTrack } from './make-board-layout'

type GroundOfTracks = Pick<BoardLayoutModel<LayoutTrack, LayoutTrack>, 'logic' | 'columns$' | 'sections$'>

export interface TrackDragging {
  canDrag$: Observable<boolean>
  /** Shows the order with this one at another place, among all of its kind. */
  tryPlace(axis: 'x' | 'y', key: string, index: number): void
  /** Keeps the order on show, or goes back to the one before. */
  endTrying(isDropped: boolean): unknown
}

/** For the element that scrolls. What is held carries `data-track`: the axis and the key. */
export const trackDragging =
  (scope: Scope, layout: GroundOfTracks, given: TrackDragging) =>
  (element: HTMLElement): Stop => {
    const { logic, columns$, sections$ } = layout

    function start(drag: Drag): DragHandlers | undefined {
      const [, axis, key] = /^([xy]) (.*)$/.exec(drag.element.dataset.track ?? '') ?? []
      if (key === undefined || !peek(given.canDrag$)) return undefined
      const isColumn = axis === 'x'
      const tracks = () => peek(isColumn ? columns$ : sections$)
      const present = () => tracks().findIndex(track => track.key === key)
      const began = present()
      const goTo = (index: number) => {
        if (index < 0 || index >= tracks().length || index === present()) return
        given.tryPlace(isColumn ? 'x' : 'y', key, index)
        drag.tell(`${index + 1}/${tracks().length}`)
      }
      if (drag.by !== 'keys') {
        const cell = isColumn ? drag.element.closest<HTMLElement>('[data-cell]') : null
        followWithCopy(drag, { axis: isColumn ? 'x' : 'y', of: (cell?.firstElementChild as HTMLElement) ?? undefined })
        cell?.setAttribute('data-drag-slot', 'empty')
        drag.scope.own(() => cell?.removeAttribute('data-drag-slot'))
        scrollAtEdges(drag, { within: () => element, direction: isColumn ? 'x' : 'y' })
      }
      return {
        onMove({ x, y }) {
          if (drag.by === 'keys') return
          const { left, right, top } = element.getBoundingClientRect()
          const isRightToLeft = getComputedStyle(element).direction === 'rtl'
          const index = isColumn
            ? logic.getColumnIndex((isRightToLeft ? right - x : x - left) + peek(logic.scrollLeft$))
            : logic.getRowIndex(y - top + peek(logic.scrollTop$))
          if (index !== null) goTo(Math.min(index, tracks().length - 1))
        },
        onStep({ forwards, y }) {
          goTo(present() + (isColumn ? forwards : y))
          return undefined
        },
        onDrop: () => given.endTrying(present() !== began),
        onCancel: () => given.endTrying(false),
      }
    }
    return dragging(scope, { draggable: '[data-track]', start })(element)
  }
