/**
 * Drags rows within a virtual scroller and from one to another. Where a row would land follows from the scrollers'
 * models, so it makes no difference how many rows pass by while it is held at an edge. Its place moves with it among
 * the other rows.
 *
 *     const drags = rowDrags({ canDrag: isEntryRow, onDrop: ({ row, above }) => move(row, above) })
 *     <VirtualScroller scroller={scroller} ref={drags.join(scope, scroller)}>…</VirtualScroller>
 *
 * What a drop means is the caller's: it changes the data, and the rows follow.
 */
import {
  directive,
  type Observable,
  ObservableValue,
  type Point,
  peek,
  type Scope,
  type Stop,
  text,
} from '#client/core'
import {
  type ArrowStep,
  type Drag,
  type DraggedCopy,
  type DragHandlers,
  dragging,
  followWithCopy,
  scrollAtEdges,
} from '../drag'
import type { VirtualScrollerModel } from './make-virtual-scroller'
import { findRowNear, withHeldRow } from './row-source'
import { rowKeyAround } from './virtual-rows'

/** Between two rows, with the held one left out. */
export interface RowDropPlace<T> {
  index: number
  above: T | undefined
  below: T | undefined
}
export interface RowDrop<T, Of> extends RowDropPlace<T> {
  row: T
  from: Of
  to: Of
  /** Whether it was let go where it had been. */
  isAtOldPlace: boolean
}

/** Something beside the rows that takes them too, such as a list in the sidebar. */
export interface RowTarget {
  element: Element
  onDrop(): unknown
}

export interface RowDragOptions<T extends object, Of> {
  canDrag(row: T, from: Of): boolean
  /** Where a row can be taken. Without it, everywhere. */
  isGrip?(pressed: Element): boolean
  /** Where it can't land it stays at the last place where it could. */
  accepts?(row: T, place: RowDropPlace<T>, to: Of): boolean
  onStart?(row: T, drag: Drag, copy: DraggedCopy | undefined): void
  /** Whenever the pointer moves, also when the place stays the same. */
  onMove?(row: T, place: RowDropPlace<T>, point: Point, to: Of): void
  /** Also for a row that was let go at its old place: it may have been turned or indented there. */
  onDrop(drop: RowDrop<T, Of>): unknown
  /** It was let go where it can't land, and glides back: tell the user why. */
  onRefused?(row: T): void
  onEnd?(): void
  findTarget?(row: T, point: Point): RowTarget | undefined
  /** In pixels: how far an arrow to the side moves the point. Without it, such an arrow leads to the rows beside. */
  sidewaysStep?: number
  /** What these rows are called for people who can't see where the held one is. */
  nameOf?(of: Of): string
}

/**
 * What drags need to know of a scroller. Where the element that joins is larger than the one that scrolls, so that it
 * takes rows below the last one too, `getElement` names the latter.
 */
export type DraggedRows<T extends object> = Pick<
  VirtualScrollerModel<T>,
  'logic' | 'source' | 'onSourceChange' | 'findRow' | 'findElement' | 'hold' | 'scrollTo'
> &
  Partial<Pick<VirtualScrollerModel<T>, 'getElement'>>

interface Member<T extends object, Of> {
  scroller: DraggedRows<T>
  element: HTMLElement
  of: Of
}

export interface RowDrags<T extends object, Of> {
  /** For the scrolled element. It leaves the set when it leaves the page. */
  join(scope: Scope, scroller: DraggedRows<T>, of: Of): ReturnType<typeof directive<HTMLElement>>
  readonly dragged$: Observable<T | undefined>
}

/** In milliseconds: so long after a saved drop its change may take to come back from the store. */
const wayBack = 300
const overTarget = 'data-drag-over'

export function rowDrags<T extends object, Of = undefined>(options: RowDragOptions<T, Of>): RowDrags<T, Of> {
  const members = new Set<Member<T, Of>>()
  const dragged$ = ObservableValue<T | undefined>(undefined)
  let last: Drag | undefined

  function start(source: Member<T, Of>, drag: Drag): DragHandlers | undefined {
    const row = source.scroller.findRow(rowKeyAround(drag.element))
    return row && hold(source, row, drag)
  }

  function hold(source: Member<T, Of>, row: T, drag: Drag): DragHandlers {
    const key = source.scroller.source().keyOf(row)
    const placeOfHeld = ({ scroller }: Member<T, Of>) => scroller.source().placeOf(key)
    const othersIn = ({ scroller }: Member<T, Of>) => withHeldRow(scroller.source(), { row, to: -1 })
    const placeAt = (member: Member<T, Of>, index: number): RowDropPlace<T> => {
      const others = othersIn(member)
      return { index, above: others.at(index - 1), below: others.at(index) }
    }
    let at = { member: source, place: placeAt(source, placeOfHeld(source)) }
    const began = at
    let target: RowTarget | undefined
    let isRefused = false

    const copy = drag.by === 'keys' ? undefined : followWithCopy(drag)
    const scrolledOf = ({ scroller, element }: Member<T, Of>) => scroller.getElement?.() ?? element
    scrollAtEdges(drag, { within: () => scrolledOf(at.member) })
    const findSlot = () => at.member.scroller.findElement(key)
    const slot = markSlot(drag, findSlot)

    function show(): void {
      for (const member of members) {
        const isHere = member === at.member
        member.scroller.hold(isHere || placeOfHeld(member) >= 0 ? { row, to: isHere ? at.place.index : -1 } : null)
      }
      slot.mark()
    }
    /** Others go on changing the rows: it keeps standing behind the same one. */
    function follow(): void {
      const { member, place } = at
      const others = othersIn(member)
      const above = place.above && findRowNear(others, others.keyOf(place.above), place.index - 1)
      const index = above === undefined || above < 0 ? Math.min(place.index, others.length) : above + 1
      at = { member, place: placeAt(member, index) }
      show()
    }
    const goTo = (member: Member<T, Of>, index: number): boolean => {
      const place = placeAt(member, index)
      const isOldPlace = member === source && index === began.place.index
      isRefused = !isOldPlace && options.accepts?.(row, place, member.of) === false
      if (isRefused) return false
      if (member === at.member && index === at.place.index) return true
      at = { member, place }
      show()
      const name = options.nameOf?.(member.of)
      const shown = { place: index + 1, count: othersIn(member).length + 1 }
      drag.tell(name ? text('UI.DRAG.PLACE_IN', { ...shown, name }) : text('UI.DRAG.PLACE', shown))
      return true
    }
    /** By an arrow. The nearest ones on that side, at the same height. */
    function goBeside(way: -1 | 1): void {
      const here = at.member.element.getBoundingClientRect()
      const distanceTo = ({ element }: Member<T, Of>) => {
        const { left, top, bottom } = element.getBoundingClientRect()
        return top < here.bottom && bottom > here.top ? (left - here.left) * way : 0
      }
      const beside = [...members].filter(member => distanceTo(member) > 0)
      const next = beside.sort((one, other) => distanceTo(one) - distanceTo(other))[0]
      if (next && goTo(next, Math.min(at.place.index, othersIn(next).length)))
        next.element.scrollIntoView({ block: 'nearest', inline: 'nearest' })
    }

    function indexAt(member: Member<T, Of>, { y }: Point): number {
      const { scroller } = member
      const { top, bottom } = scrolledOf(member).getBoundingClientRect()
      const offset = Math.min(Math.max(y, top), bottom - 1) - top + peek(scroller.logic.scrollTop$)
      const slotIndex = scroller === at.member.scroller ? at.place.index : -1
      const shown = scroller.logic.getRowIndex(offset)
      if (shown === null) return othersIn(member).length
      if (shown === slotIndex) return slotIndex
      const start = scroller.logic.getOffsetY(shown)
      const isBehindMiddle = offset - start > scroller.logic.getOffsetY(shown + 1, shown) / 2
      return shown - Number(slotIndex >= 0 && shown > slotIndex) + Number(isBehindMiddle)
    }
    const pointAt = (found: RowTarget | undefined) => {
      if (found?.element !== target?.element) {
        target?.element.removeAttribute(overTarget)
        found?.element.setAttribute(overTarget, '')
      }
      target = found
      copy?.element.toggleAttribute('data-over-target', found !== undefined)
    }

    last = drag
    dragged$.setValue(row)
    show()
    options.onStart?.(row, drag, copy)
    drag.scope.own(() => {
      pointAt(undefined)
      for (const { scroller } of members) scroller.hold(null)
      dragged$.setValue(undefined)
      options.onEnd?.()
    })
    // These end first: what the end changes in the rows must not bring the held one back.
    for (const { scroller } of members) drag.scope.own(scroller.onSourceChange(follow))

    let landing: Promise<void> | undefined
    const land = () => {
      if (copy) copy.element.hidden = true
      slot.end()
    }
    return {
      onMove(point) {
        pointAt(options.findTarget?.(row, point))
        if (target) return
        const under = document.elementsFromPoint(point.x, point.y)
        const member = [...members].find(({ element }) => under.includes(element)) ?? at.member
        if (drag.by !== 'keys') goTo(member, indexAt(member, point))
        options.onMove?.(row, at.place, point, at.member.of)
      },
      onStep({ x, y }: ArrowStep) {
        if (x && options.sidewaysStep === undefined) goBeside(x)
        const { member, place } = at
        const last = othersIn(member).length
        for (let index = place.index + y; y && index >= 0 && index <= last; index += y) if (goTo(member, index)) break
        void member.scroller.scrollTo({ rowIndex: at.place.index, minimalMovement: true })
        const point = peek(drag.point$)
        return { x: point.x + x * (options.sidewaysStep ?? 0), y: point.y }
      },
      onCancel() {
        at = began
        follow()
      },
      async onDrop() {
        if (target) {
          if (copy) copy.element.hidden = true
          return void (await target.onDrop())
        }
        const { member, place } = at
        const before = member.scroller.source()
        const isAtOldPlace = member === source && place.index === began.place.index
        if (isRefused && isAtOldPlace) options.onRefused?.(row)
        const saved = options.onDrop({ ...place, row, from: source.of, to: member.of, isAtOldPlace })
        landing = new Promise(requestAnimationFrame).then(() => copy?.glideTo(findSlot())).then(land)
        if (!(saved instanceof Promise)) return undefined
        await saved
        if (!isAtOldPlace && member.scroller.source() === before)
          await new Promise(resolve => setTimeout(resolve, wayBack))
        return undefined
      },
      settle: () => landing ?? copy?.glideTo(findSlot(), 240),
    }
  }

  function enter(scope: Scope, member: Member<T, Of>): Stop {
    const { element, scroller, of } = member
    members.add(member)
    const draggable = (pressed: Element) => {
      // One that was let go may still land, or wait until it is saved: the next one ends that.
      if (last?.isHeld() || options.isGrip?.(pressed) === false) return undefined
      const row = scroller.findRow(rowKeyAround(pressed))
      return row && options.canDrag(row, of) ? scroller.findElement(scroller.source().keyOf(row)) : undefined
    }
    const stop = dragging(scope, { draggable, start: drag => start(member, drag) })(element)
    return () => {
      stop()
      members.delete(member)
    }
  }

  return {
    dragged$: dragged$.readOnly(),
    join: (scope, scroller, of) => directive((element: HTMLElement) => enter(scope, { scroller, element, of })),
  }
}

/**
 * The row's place looks empty, or lifted where there is no copy. Long lists render other rows into the same elements.
 */
function markSlot(drag: Drag, find: () => HTMLElement | undefined) {
  const life = drag.scope.child('slot')
  let marked: HTMLElement | undefined
  const unmark = () => marked?.removeAttribute('data-drag-slot')
  const mark = () => {
    if (life.isEnded) return
    const slot = find()
    if (slot !== marked) unmark()
    // Among the rows beside it is another element, and its old one shows another row.
    if (drag.by === 'keys' && slot && !slot.contains(document.activeElement))
      slot.querySelector<HTMLElement>('[tabindex="0"], a, button')?.focus({ preventScroll: true })
    marked = slot
    slot?.setAttribute('data-drag-slot', drag.by === 'keys' ? 'lifted' : 'empty')
  }
  drag.onFrame(mark)
  life.own(unmark)
  return { mark, end: () => life.end() }
}
