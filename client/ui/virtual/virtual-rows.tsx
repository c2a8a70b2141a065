/**
 * Draws those rows of a long list that its scroller's window shows. Their page elements are used again for others, so
 * that
 * scrolling makes none; only a row that holds the focus keeps its own, wherever it is scrolled or moved to.
 * At rest they stand in their order, for styles and for whoever has the page read out.
 * Stands in the canvas of a scrolled element, before everything else in there.
 */
import './virtual-rows.css'
import type { ComponentChildren, RefCallback, VNode } from 'preact'
import { component, Drawn, directive, type Observable, ObservableValue, peek, type Scope } from '#client/core'
import { type RowSource, rowsOf } from './row-source'
import type { VirtualScrollerLogic } from './virtual-scroller-logic'

interface VirtualRowsProps<T> {
  scroller: VirtualScrollerLogic
  /** As many as the scroller counts. */
  rows$: Observable<RowSource<T>>
  /** So many at the start and at the end stand still. Whoever uses this draws them. */
  frozenRowCountTop?: number
  frozenRowCountBottom?: number
  /** The row's element takes `placed` as its `ref`, and the class `ui-virtual-rows__row`. */
  children: (row$: Observable<T>, placed: RefCallback<HTMLElement>) => ComponentChildren
}

/**
 * While whole pages fly by nobody can read them. Then so many frames are left to everything else before the next one is
 * drawn:
 * a slow device stays as quick to answer as a fast one. In milliseconds, how soon one page has to follow another to fly
 * by.
 */
const flight = { restingFrames: 4, within: 250 }
/**
 * Browsers place elements in single precision. Beyond this distance from where they count, they would place them by
 * parts of a pixel.
 */
const farthest = 1_000_000

type Row = object

class Slot {
  readonly row$: ObservableValue<Row>
  readonly node: VNode
  /** Empty while it waits for its next row. */
  key = ''
  element: HTMLElement | null = null
  #offset = 0
  #height = 0

  constructor(
    id: number,
    row: Row,
    children: (row$: Observable<never>, placed: RefCallback<HTMLElement>) => ComponentChildren,
  ) {
    this.row$ = ObservableValue(row)
    const placed = (element: HTMLElement | null) => {
      this.element = element
      this.#write()
    }
    this.node = <Drawn key={id} draw={() => children(this.row$ as never, placed)} />
  }

  show(row: Row, key: string): void {
    this.key = key
    if (peek(this.row$) !== row) this.row$.setValue(row)
  }

  get offset(): number {
    return this.#offset
  }

  place(offset: number, height: number): void {
    this.#offset = offset
    this.#height = height
    this.#write()
  }

  /**
   * Out of sight until its next row comes. It keeps its size, which costs nothing, and lies where others lie, so that
   * nothing grows.
   */
  rest(offset: number): void {
    this.key = ''
    this.place(offset, this.#height)
  }

  #write(): void {
    const { element } = this
    if (!element) return
    element.style.visibility = this.key ? '' : 'hidden'
    element.style.transform = `translateY(${this.#offset}px)`
    element.style.height = `${this.#height}px`
  }
}

export const VirtualRows = component<VirtualRowsProps<Row>>('tavrikUiVirtualRows', (props, scope) => {
  const { rows$, children } = props
  const scroller = peek(props.scroller$)
  const slots$ = ObservableValue<readonly Slot[]>([])
  let moved: HTMLElement | null = null
  /** What is drawn at the moment, and from where its places are counted. */
  let shown = {
    rows: rowsOf([], 'key') as RowSource<Row>,
    first: 0,
    last: -1,
    origin: 0,
    jumpedAt: Number.NEGATIVE_INFINITY,
  }

  let rested = 0
  const drawLater = nextFrame(scope, () => {
    rested++
    draw()
  })
  const followScrolling = () => {
    if (moved) moved.style.transform = `translateY(${shown.origin - peek(scroller.scrollTop$)}px)`
  }

  function draw(): void {
    const rows = peek(rows$)
    const first = Math.max(peek(scroller.firstRenderedRowIndex$), peek(props.frozenRowCountTop$) ?? 0)
    const last = Math.min(
      peek(scroller.lastRenderedRowIndex$),
      rows.length - 1 - (peek(props.frozenRowCountBottom$) ?? 0),
    )
    const isScrolled = rows === shown.rows
    const isOtherPage = first > shown.last || last < shown.first
    const isFlyingBy = isScrolled && isOtherPage && performance.now() - shown.jumpedAt < flight.within
    if (isFlyingBy && rested < flight.restingFrames) {
      drawLater()
      return
    }
    if (!isScrolled || first !== shown.first || last !== shown.last) {
      const start = scroller.getOffsetY(first)
      const origin = Math.abs(start - shown.origin) < farthest ? shown.origin : start
      shown = {
        rows,
        first,
        last,
        origin,
        jumpedAt: isScrolled && isOtherPage ? performance.now() : Number.NEGATIVE_INFINITY,
      }
      rested = 0
      fill(rows, first, last, origin)
    }
    followScrolling()
  }

  function fill(rows: RowSource<Row>, first: number, last: number, origin: number): void {
    const place = (slot: Slot, index: number) =>
      slot.place(scroller.getOffsetY(index) - origin, scroller.getOffsetY(index + 1, index))
    const wanted = new Map<string, number>()
    for (let index = first; index <= last; index++) wanted.set(rows.keyOf(rows.at(index) as Row), index)

    const free: Slot[] = []
    for (const slot of peek(slots$)) {
      const isPresent = wanted.has(slot.key)
      const index = isPresent ? (wanted.get(slot.key) as number) : holdsFocus(slot) ? rows.placeOf(slot.key) : -1
      if (index < 0) free.push(slot)
      else {
        wanted.delete(slot.key)
        slot.show(rows.at(index) as Row, slot.key)
        place(slot, index)
      }
    }
    const added: Slot[] = []
    for (const [key, index] of wanted) {
      const row = rows.at(index) as Row
      let slot = free.pop()
      if (!slot) {
        slot = new Slot(peek(slots$).length + added.length, row, children)
        added.push(slot)
      }
      slot.show(row, key)
      place(slot, index)
    }
    for (const slot of free) slot.rest(scroller.getOffsetY(first) - origin)
    if (added.length) slots$.setValue([...peek(slots$), ...added])
    if (!peek(scroller.scrolling$)) putInOrder()
  }

  function putInOrder(): void {
    const slots = peek(slots$)
    const ordered = slots.toSorted((one, other) => one.offset - other.offset)
    if (ordered.some((slot, index) => slot !== slots[index])) slots$.setValue(ordered)
  }
  scope.own(scroller.scrolling$.onChange(isScrolling => !isScrolling && putInOrder()))

  scope.createEffect(() => {
    for (const source$ of [rows$, scroller.firstRenderedRowIndex$, scroller.lastRenderedRowIndex$, scroller.scrollTop$])
      source$.getValue()
    draw()
  })
  const moves = directive((element: HTMLElement) => {
    moved = element
    followScrolling()
    return undefined
  })
  return () => (
    <div class="ui-virtual-rows" role="presentation">
      <div class="ui-virtual-rows__moved" role="presentation" ref={moves}>
        {slots$.getValue().map(slot => slot.node)}
      </div>
    </div>
  )
}) as unknown as <T extends object>(props: VirtualRowsProps<T>) => VNode

const holdsFocus = ({ element }: Slot): boolean => element?.contains(document.activeElement) ?? false

/** Runs `action` in the next frame, once however often it is asked for until then. */
function nextFrame(scope: Scope, action: () => void): () => void {
  let frame = 0
  scope.own(() => cancelAnimationFrame(frame))
  return () => {
    cancelAnimationFrame(frame)
    frame = requestAnimationFrame(action)
  }
}
