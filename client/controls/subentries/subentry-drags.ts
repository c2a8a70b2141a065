/** Dragging within the tree below an entry: up and down chooses the place, sideways the depth. */
import { directive, type Observable, ObservableValue, peek, type Scope } from '#client/core'
import { type Drag, dragging, followWithCopy, scrollAtEdges } from '#client/ui'
import type { ListEntry } from '#contract/entries'

export interface TreeRow {
  entry: ListEntry
  /** 0 right below the entry whose tree it is. */
  level: number
}
export interface TreePlace {
  /** It stands right behind this one; absent at the very beginning. */
  above: ListEntry | undefined
  level: number
}

/** As wide as a level is drawn, in pixels. */
const levelWidth = 24

/** Between its neighbours, as deep as wished and possible. `rows` are those that stay. Pure. */
export function findTreePlace(rows: readonly TreeRow[], index: number, wishedLevel: number): TreePlace {
  const above = rows[index - 1]
  const below = rows[index]
  const least = below?.level ?? 0
  const most = above ? above.level + 1 : 0
  return { above: above?.entry, level: Math.max(least, Math.min(wishedLevel, most)) }
}

interface SubentryDragOptions {
  rows$: Observable<readonly TreeRow[]>
  canDrag: () => boolean
  onDrop: (entry: ListEntry, place: TreePlace) => unknown
}

export function makeSubentryDrags(scope: Scope, { rows$, canDrag, onDrop }: SubentryDragOptions) {
  const dragged$ = ObservableValue<{ uuid: string; place: TreePlace } | undefined>(undefined)
  let area: HTMLElement | undefined

  function start(drag: Drag) {
    const rows = peek(rows$)
    const from = rows.findIndex(({ entry }) => entry.uuid === drag.element.dataset.entry)
    const held = rows[from]
    if (!held || !canDrag()) return undefined
    // What lies below it comes along.
    const behind = rows.findIndex(({ level }, index) => index > from && level <= held.level)
    const others = rows.filter((_, index) => index < from || (behind >= 0 && index >= behind))
    const middles = others.map(({ entry }) => {
      const { top, height } =
        area?.querySelector(`[data-entry="${entry.uuid}"]`)?.getBoundingClientRect() ?? new DOMRect()
      return top + height / 2 + scrollOf(area)
    })
    let index = from
    let level = held.level
    const show = () => dragged$.setValue({ uuid: held.entry.uuid, place: findTreePlace(others, index, level) })
    const isRightToLeft = getComputedStyle(drag.element).direction === 'rtl'
    const copy = drag.by === 'keys' ? undefined : followWithCopy(drag)
    scrollAtEdges(drag)
    show()
    return {
      onMove({ x, y }: { x: number; y: number }) {
        const forwards = (x - drag.start.x) * (isRightToLeft ? -1 : 1)
        level = held.level + Math.round(forwards / levelWidth)
        if (copy) index = middles.filter(middle => middle < y + scrollOf(area)).length
        show()
      },
      onStep(step: { x: number; y: number }) {
        index = Math.max(0, Math.min(others.length, index + step.y))
        const { x, y } = peek(drag.point$)
        return { x: x + step.x * levelWidth, y }
      },
      onDrop() {
        const place = peek(dragged$)?.place
        const before = rows[from - 1]?.entry
        const isMoved = place && (place.level !== held.level || place.above?.uuid !== before?.uuid)
        return isMoved ? onDrop(held.entry, place) : undefined
      },
      settle: () => dragged$.setValue(undefined),
    }
  }
  return {
    /** Where the dragged one would land. */
    dragged$: dragged$.readOnly(),
    ref: directive(
      (element: HTMLElement) => {
        area = element
        return undefined
      },
      dragging(scope, { draggable: '[data-entry]', start }),
    ),
  }
}

/** The rows move under the pointer while the page scrolls. */
const scrollOf = (element: HTMLElement | undefined): number => element?.closest('.ui-scroll')?.scrollTop ?? 0
