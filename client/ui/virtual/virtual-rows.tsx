/**
 * Renders those rows of a long list that its scroller's window shows. Their page elements are used again for others, so
 * that scrolling makes none; only a row that holds the focus keeps its own, wherever it is scrolled or moved to. At
 * rest they stand in their order, for styles and for whoever has the page read out. Stands in the canvas of a scrolled
 * element, before everything else in there.
 */
import './virtual-rows.css'
import type { ComponentChildren, RefCallback, VNode } from 'preact'
import { component, Drawn, directive, type Observable, ObservableValue, peek, type Scope } from '#client/core'
import { type RowSource, rowsOf } from './row-source'
import type { VirtualScrollerLogic } from './virtual-scroller-logic'

/** Takes down how high the rows in the page are, where that follows from what they hold. */
export interface RowMeasuring {
  /** Changes with each measurement. */
  heights$: Observable<unknown>
  take(heights: ReadonlyMap<string, number>): void
}

interface VirtualRowsProps<T> {
  scroller: VirtualScrollerLogic
  /** As many as the scroller counts. */
  rows$: Observable<RowSource<T>>
  /** So many at the start and at the end stand still. Whoever uses this renders them. */
  frozenRowCountTop?: number
  frozenRowCountBottom?: number
  /** Without it the scroller knows all heights, and the rows take them. */
  measuring?: RowMeasuring
  /** Elements are rather used again for rows of the same kind. */
  kindOf?: (row: T) => string
  /** The row's element takes `placed` as its `ref`, and the class `ui-virtual-rows__row`. `index$` counts all rows. */
  children: DrawRow<T>
}
type DrawRow<T> = (
  row$: Observable<T>,
  placed: RefCallback<HTMLElement>,
  index$: Observable<number>,
) => ComponentChildren

/**
 * While whole pages fly by nobody can read them. Then so many frames are left to everything else before the next one is
 * rendered: a slow device stays as quick to answer as a fast one. In milliseconds, how soon one page has to follow
 * another to fly by.
 */
const flight = { restingFrames: 4, within: 250 }
/**
 * Browsers place elements in single precision. Beyond this distance from where they count, they would place them by
 * parts of a pixel.
 */
const maxDistancePx = 1_000_000

type Row = object

const slotsByElement = new WeakMap<Element, Slot>()

/** The key of the row that this element lies in. */
export function rowKeyAround(element: Element | null | undefined): string | undefined {
  for (let around = element; around; around = around.parentElement) {
    const slot = slotsByElement.get(around)
    if (slot) return slot.key || undefined
  }
  return undefined
}

let isPrinted = false

class Slot {
  readonly row$: ObservableValue<Row>
  readonly index$ = ObservableValue(0)
  readonly node: VNode
  /** Empty while it waits for its next row. */
  key = ''
  kind: string | undefined
  element: HTMLElement | null = null
  #offset = Number.NaN
  #height = Number.NaN
  #isVisible = false
  readonly #observer: ResizeObserver | undefined

  constructor(id: number, row: Row, children: DrawRow<never>, observer: ResizeObserver | undefined) {
    this.row$ = ObservableValue(row)
    this.#observer = observer
    const placed = (element: HTMLElement | null) => {
      if (this.element) observer?.unobserve(this.element)
      this.element = element
      if (!element) return
      slotsByElement.set(element, this)
      this.#write()
      observer?.observe(element)
    }
    this.node = <Drawn key={id} draw={() => children(this.row$ as never, placed, this.index$)} />
  }

  show(row: Row, key: string): void {
    const isOther = key !== this.key
    this.key = key
    if (peek(this.row$) !== row) this.row$.setValue(row)
    // Other content can be as high as what was here: that, too, must be told.
    if (!isOther || !this.#observer || !this.element) return
    this.#observer.unobserve(this.element)
    this.#observer.observe(this.element)
  }

  get offset(): number {
    return this.#offset
  }

  place(offset: number, height: number): void {
    const isVisible = this.key !== ''
    if (offset === this.#offset && height === this.#height && isVisible === this.#isVisible) return
    this.#offset = offset
    this.#height = height
    this.#isVisible = isVisible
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
    element.style.visibility = this.#isVisible ? '' : 'hidden'
    element.style.transform = `translateY(${this.#offset}px)`
    if (!this.#observer) element.style.height = `${this.#height}px`
    // Counts on paper only, where nothing else says it: while somebody is in a row, none is moved in the page.
    if (this.#observer || isPrinted) element.style.order = String(Math.round(this.#offset))
  }

  /** Each order costs a new layout while somebody scrolls: rows of one height get theirs when they are printed. */
  print(): void {
    isPrinted = true
    this.#write()
  }
}

export const VirtualRows = component<VirtualRowsProps<Row>>('tavrikUiVirtualRows', (props, scope) => {
  const { rows$, children, kindOf } = props
  const scroller = peek(props.scroller$)
  const measuring = peek(props.measuring$)
  const slots$ = ObservableValue<readonly Slot[]>([])
  let moved: HTMLElement | null = null
  /** What is rendered at the moment, and from where its places are counted. */
  let shown = {
    rows: rowsOf([], 'key') as RowSource<Row>,
    first: 0,
    last: -1,
    origin: 0,
    jumpedAt: Number.NEGATIVE_INFINITY,
  }

  let rested = 0
  const renderLater = nextFrame(scope, () => {
    rested++
    render()
  })
  const followScrolling = () => {
    if (moved) moved.style.transform = `translateY(${shown.origin - peek(scroller.scrollTop$)}px)`
  }

  let isMeasuring = false
  const observer =
    measuring &&
    new ResizeObserver(sizes => {
      const heights = new Map<string, number>()
      for (const { target, borderBoxSize } of sizes) {
        const key = slotsByElement.get(target)?.key
        const height = borderBoxSize[0]?.blockSize
        if (key && height) heights.set(key, height)
      }
      isMeasuring = true
      measuring.take(heights)
      isMeasuring = false
    })
  scope.own(() => observer?.disconnect())

  function render(): void {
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
      renderLater()
      return
    }
    // Rows that came now would have to be measured in the same frame, which browsers refuse.
    if (isMeasuring) {
      placeAll()
      renderLater()
    } else if (!isScrolled || first !== shown.first || last !== shown.last) {
      const start = scroller.getOffsetY(first)
      const origin = Math.abs(start - shown.origin) < maxDistancePx ? shown.origin : start
      shown = {
        rows,
        first,
        last,
        origin,
        jumpedAt: isScrolled && isOtherPage ? performance.now() : Number.NEGATIVE_INFINITY,
      }
      rested = 0
      fill(rows, first, last)
    } else if (measuring) placeAll()
    followScrolling()
  }

  scope.listen(window, 'beforeprint', () => {
    for (const slot of peek(slots$)) slot.print()
  })
  scope.listen(window, 'afterprint', () => {
    isPrinted = false
  })

  function place(slot: Slot, index: number): void {
    slot.index$.setValue(index)
    slot.place(scroller.getOffsetY(index) - shown.origin, scroller.getOffsetY(index + 1, index))
  }

  /** The same rows, after one of them was measured. */
  function placeAll(): void {
    const places = new Map<string, number>()
    for (let index = shown.first; index <= shown.last; index++) {
      const row = shown.rows.at(index)
      if (row) places.set(shown.rows.keyOf(row), index)
    }
    for (const slot of peek(slots$)) {
      const index = places.get(slot.key) ?? (slot.key ? shown.rows.placeOf(slot.key) : -1)
      if (index >= 0) place(slot, index)
    }
  }

  function fill(rows: RowSource<Row>, first: number, last: number): void {
    const wanted = new Map<string, number>()
    for (let index = first; index <= last; index++) {
      const row = rows.at(index)
      if (row) wanted.set(rows.keyOf(row), index)
    }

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
    const takeFree = (kind: string | undefined) => {
      const fitting = kind === undefined ? -1 : free.findLastIndex(slot => slot.kind === kind)
      return fitting < 0 ? free.pop() : free.splice(fitting, 1)[0]
    }
    const added: Slot[] = []
    for (const [key, index] of wanted) {
      const row = rows.at(index) as Row
      const kind = kindOf(row)
      let slot = takeFree(kind)
      if (!slot) {
        slot = new Slot(peek(slots$).length + added.length, row, children, observer)
        added.push(slot)
      }
      slot.kind = kind
      slot.show(row, key)
      place(slot, index)
    }
    for (const slot of free) slot.rest(scroller.getOffsetY(first) - shown.origin)
    if (added.length) slots$.setValue([...peek(slots$), ...added])
    if (!peek(scroller.scrolling$)) putInOrder()
  }

  function putInOrder(): void {
    const slots = peek(slots$)
    // Browsers take the caret out of an element that is moved.
    if (slots.some(holdsFocus)) return
    const ordered = slots.toSorted((one, other) => one.offset - other.offset)
    if (ordered.some((slot, index) => slot !== slots[index])) slots$.setValue(ordered)
  }
  scope.own(scroller.scrolling$.onChange(isScrolling => !isScrolling && putInOrder()))

  scope.createEffect(() => {
    for (const source$ of [rows$, scroller.firstRenderedRowIndex$, scroller.lastRenderedRowIndex$, scroller.scrollTop$])
      source$.getValue()
    measuring?.heights$.getValue()
    render()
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
