/**
 * The ground of a mind map: how large it is, how far it is zoomed, and which part of it is in sight.
 * It counts in map units: pixels at full size, from the corner of the root.
 * Always true: it reaches as far as its nodes do, and grows on all sides alike, so the root stays in its middle. Whatever
 * changes its size or zoom, what people look at stays where it is.
 */
import {
  directive,
  type Observable,
  ObservableValue,
  observeSize,
  type Point,
  peek,
  type Scope,
  tavrikIsOnMobilePhone,
  tweenTranslate,
} from '#client/core'
import { pinchToZoom } from '#client/ui'
import { doBoxesTouch, type NodeBox, type NodeSize } from './geometry'
import { findOpeningZoom } from './opening-zoom'

interface SurfaceInputs {
  /** Its least size, in map units. */
  size$: Observable<NodeSize>
  /** What has to fit on it. */
  reach$: Observable<NodeSize>
  /** The root and what stands around it. */
  extent$: Observable<NodeBox>
  root: NodeSize
  /** Of the root, where that is not the middle of its size. */
  middle?: Point
  zoom: { least: number; most: number; initial?: number }
}

/** Beyond the outermost node, in map units: to where people drag the next one. */
const margin = 300
/** It grows by whole steps, so that a node on its way out does not change it in every frame. */
const step = 500
/** Around a map that fits into sight, in map units. */
const edge = 20
/** Beside a node, in map units: for the button that adds the next one. */
const roomForButton = 40
/** In milliseconds without a turn of the wheel. */
const gestureEnd = 200
/** Smaller than this the titles on a phone can't be read. */
const minLegibleZoom = 0.5
/** With less room the root stands alone at full size, also on a tablet. */
const minWidthForFullSize = 700
/** In map units, from roundings: the map still lies as it began. */
const maxDriftFromHome = 4
/** So near to full size people mean full size. */
const magnetism = 0.04

export type Surface = ReturnType<typeof makeSurface>

export function makeSurface(
  scope: Scope,
  { size$, reach$, extent$, root, middle: given, zoom: limits }: SurfaceInputs,
) {
  const clamp = (zoom: number) => Math.min(Math.max(zoom, limits.least), limits.most)
  /** As the fingers say it. */
  const pinched$ = ObservableValue.withOptions(clamp(limits.initial ?? 1), { normalize: clamp })
  const zoom$ = scope.ComputedObservableValue([pinched$], pinched =>
    Math.abs(pinched - 1) < magnetism ? 1 : Math.round(pinched * 1000) / 1000,
  )
  const viewport$ = ObservableValue.withOptions<NodeSize>({ width: 0, height: 0 }, { distinctUntilChanged: true })
  const scroll$ = ObservableValue.withOptions<Point>({ x: 0, y: 0 }, { distinctUntilChanged: true })
  const grown = (reach: number, least: number) =>
    Math.max(least, reach > 0 ? 2 * step * Math.ceil((reach + margin) / step) : 0)
  /** In map units. */
  const area$ = scope.DistinctObservableValue([size$, reach$], (size, reach) => ({
    width: grown(reach.width, size.width),
    height: grown(reach.height, size.height),
  }))
  /** In pixels: the size of its element, and where the root has its corner there. */
  const canvas$ = scope.DistinctObservableValue([area$, zoom$, viewport$], (area, zoom, viewport) => {
    const width = Math.max(Math.ceil(area.width * zoom), viewport.width)
    const height = Math.max(Math.ceil(area.height * zoom), viewport.height)
    const center = {
      x: Math.floor(width / 2) - (root.width / 2) * zoom,
      y: Math.floor(height / 2) - (root.height / 2) * zoom,
    }
    return { width, height, center, zoom }
  })

  let scroller: HTMLElement | undefined
  /** What it was when its element was last sized. */
  let shown = peek(canvas$)
  /** While people zoom: the spot of the map that they hold, and where it is in sight. */
  let held: { spot: Point; at: Point } | undefined
  let stopScrolling: (() => void) | undefined
  let isOpen = false
  let isAtHome = false

  const scrollTo = ({ x, y }: Point) => {
    if (!scroller) return
    scroller.scrollLeft = x
    scroller.scrollTop = y
    readScroll()
  }
  const readScroll = () => scroller && scroll$.setValue({ x: scroller.scrollLeft, y: scroller.scrollTop })
  const middle = (): Point => {
    const { width, height } = peek(viewport$)
    return { x: width / 2, y: height / 2 }
  }
  /** The spot of the map at a place in sight, counted from the upper left corner. */
  const spotAt = ({ x, y }: Point, { center, zoom } = shown): Point => ({
    x: ((scroller?.scrollLeft ?? 0) + x - center.x) / zoom,
    y: ((scroller?.scrollTop ?? 0) + y - center.y) / zoom,
  })
  const showAt = (spot: Point, at: Point, { center, zoom } = peek(canvas$)) =>
    scrollTo({ x: center.x + spot.x * zoom - at.x, y: center.y + spot.y * zoom - at.y })

  /** The first element inside is the canvas. */
  function resize(element: HTMLElement): void {
    const canvas = peek(canvas$)
    const at = held?.at ?? middle()
    const spot = held?.spot ?? spotAt(at)
    element.style.width = `${canvas.width}px`
    element.style.height = `${canvas.height}px`
    shown = canvas
    showAt(spot, at, canvas)
  }

  const inside = (point: Point): Point => {
    const { left = 0, top = 0 } = scroller?.getBoundingClientRect() ?? {}
    return { x: point.x - left, y: point.y - top }
  }
  /** Two fingers take the map along; the wheel zooms on the pointer. */
  function holdSpots(life: Scope, element: HTMLElement): void {
    let letGo = () => {}
    const hold = (point: Point) => {
      const at = inside(point)
      held = { spot: held?.spot ?? spotAt(at), at }
    }
    const release = () => (held = undefined)
    life.listen<WheelEvent>(element, 'wheel', event => {
      if (!event.ctrlKey) return
      letGo()
      hold({ x: event.clientX, y: event.clientY })
      letGo = life.after(gestureEnd, release)
    })
    const follow = ({ touches: [one, other] }: TouchEvent) => {
      if (one && other) hold({ x: (one.clientX + other.clientX) / 2, y: (one.clientY + other.clientY) / 2 })
      else release()
    }
    for (const type of ['touchstart', 'touchend', 'touchcancel'])
      life.listen<TouchEvent>(element, type, event => {
        release()
        follow(event)
      })
    life.listen<TouchEvent>(element, 'touchmove', event => {
      if (event.touches.length < 2) return
      follow(event)
      // The fingers may move without parting.
      if (held) showAt(held.spot, held.at)
    })
  }

  /** At full size the root would stand alone: what surrounds it comes into sight, as on a computer. */
  function showSurroundings(width: number): void {
    const reach = peek(reach$).width
    if (reach <= 0) return
    const whole = 2 * (reach - middleOfRoot.x) + 2 * edge
    pinched$.setValue(Math.min(peek(zoom$), Math.max(width / whole, minLegibleZoom)))
  }

  function liesAsItBegan(): boolean {
    const { x, y } = spotAt(middle())
    return Math.hypot(x - home.x, y - home.y) < maxDriftFromHome
  }

  /** Until somebody acts: nodes come a little later than their ground, and so do the panels beside it. */
  let isOpening = true
  function showWhole({ width, height }: NodeSize): void {
    if (tavrikIsOnMobilePhone || width < minWidthForFullSize) showSurroundings(width)
    else {
      const extent = peek(extent$)
      const room = 2 * (edge + roomForButton)
      const whole = { width: extent.width + room, height: extent.height + room }
      pinched$.setValue(findOpeningZoom(whole, { width, height }))
    }
  }

  function attach(element: HTMLElement) {
    const life = scope.child('surface')
    const canvas = element.firstElementChild as HTMLElement
    scroller = element
    holdSpots(life, element)
    life.own(pinchToZoom(life, pinched$)(element))
    life.own(
      observeSize({}, ({ width, height }) => {
        const isFirst = peek(viewport$).width === 0
        isAtHome = !isFirst && liesAsItBegan()
        viewport$.setValue({ width, height })
        if (!isFirst && !(isOpening && isAtHome)) return
        showWhole({ width, height })
        isOpen = true
        void center()
      })(element),
    )
    for (const type of ['pointerdown', 'wheel', 'keydown'])
      life.listen(document, type, () => (isOpening = false), { capture: true })
    life.own(
      extent$.onChange(() => {
        if (!isOpening || !isOpen || !liesAsItBegan()) return
        showWhole(peek(viewport$))
        void center()
      }),
    )
    /** What somebody looks at may go, as by undoing: else an empty ground would be all that they see. */
    let before = peek(extent$)
    life.own(
      extent$.onChange(extent => {
        const sight = peek(sight$)
        if (doBoxesTouch(before, sight) && !doBoxesTouch(extent, sight)) void center(300)
        before = extent
      }),
    )
    life.listen(element, 'scroll', readScroll)
    resize(canvas)
    life.own(canvas$.onChange(() => resize(canvas)))
    life.own(() => (scroller = undefined))
    return () => life.end()
  }

  /** `spot` comes to the middle. */
  async function glideTo(spot: Point, duration: number): Promise<void> {
    stopScrolling?.()
    let isStopped = false
    stopScrolling = () => (isStopped = true)
    const from = spotAt(middle())
    await tweenTranslate({ from, to: spot, duration, onTick: at => isStopped || showAt(at, middle()) })
  }
  /** Scrolls as little as it takes. */
  function reveal(box: NodeBox, padding = 40): void {
    const { zoom } = peek(canvas$)
    const { width, height } = peek(viewport$)
    const start = spotAt({ x: padding, y: padding })
    const end = spotAt({ x: width - padding, y: height - padding })
    const shift = (from: number, to: number, first: number, last: number) =>
      from < first ? from - first : to > last ? Math.min(to - last, from - first) : 0
    const x = shift(box.x, box.x + box.width, start.x, end.x) * zoom
    const y = shift(box.y, box.y + box.height, start.y, end.y) * zoom
    if (scroller && (x || y)) scrollTo({ x: scroller.scrollLeft + x, y: scroller.scrollTop + y })
  }
  const middleOfRoot = given ?? { x: root.width / 2, y: root.height / 2 }
  /** What stood in the middle when the map was last centred. */
  let home = middleOfRoot
  /** The root, unless its ideas reach out of sight on one side, and the other one has room to spare. */
  function findHome(): Point {
    const { zoom } = peek(canvas$)
    const { x, y, width, height } = peek(extent$)
    /** What is hidden at each end; what is less than nothing is room to spare. */
    const shift = (at: number, sight: number, from: number, to: number): number => {
      const before = at - sight / zoom / 2 - (from - roomForButton)
      const behind = to + roomForButton - (at + sight / zoom / 2)
      if (before > 0 && behind < 0) return at - Math.min(before, -behind)
      return behind > 0 && before < 0 ? at + Math.min(behind, -before) : at
    }
    const sight = peek(viewport$)
    return {
      x: shift(middleOfRoot.x, sight.width, x, x + width),
      y: shift(middleOfRoot.y, sight.height, y, y + height),
    }
  }
  async function center(duration = 0): Promise<void> {
    home = findHome()
    if (duration) await glideTo(home, duration)
    else showAt(home, middle())
  }

  // A panel that opens beside the map takes a part of its room, and would leave the root at its edge. Before others
  // hear of it: what they then bring into sight stays there.
  scope.own(viewport$.onChange(() => isAtHome && center()))

  /** In map units. */
  const sight$ = scope.ComputedObservableValue(
    [scroll$, viewport$, canvas$],
    ({ x, y }, { width, height }, { center: { x: left, y: top }, zoom }): NodeBox => ({
      x: (x - left) / zoom,
      y: (y - top) / zoom,
      width: width / zoom,
      height: height / zoom,
    }),
  )
  const isWholeInSight$ = scope.DistinctObservableValue(
    [extent$, sight$],
    (extent, sight) =>
      extent.x >= sight.x &&
      extent.y >= sight.y &&
      extent.x + extent.width <= sight.x + sight.width &&
      extent.y + extent.height <= sight.y + sight.height,
  )

  const steps = [0.25, 0.33, 0.5, 0.67, 0.8, 0.9, 1, 1.25, 1.5, 2, 3, 4]
  const setZoom = (zoom: number) => pinched$.setValue(zoom)
  return {
    root,
    zoom$,
    viewport$,
    area$,
    limits,
    setZoom,
    glideTo,
    reveal,
    center,
    canvas$: canvas$ as Observable<{ width: number; height: number; center: Point; zoom: number }>,
    scroll$: scroll$.readOnly(),
    attach: directive(attach),
    getElement: () => scroller,
    /** Before, its zoom is nobody's choice. */
    isOpen: () => isOpen,
    getMiddle: () => spotAt(middle()),
    showInMiddle: (spot: Point) => showAt(spot, middle()),
    /** The spot of the map under a point of the window. */
    spotUnder: (point: Point): Point => spotAt(inside(point), peek(canvas$)),
    /** Whoever drags or scrolls by hand stops a scrolling that is still under way. */
    stop: () => stopScrolling?.(),
    zoomIn: () => setZoom(steps.find(each => each > peek(zoom$) + 0.01) ?? limits.most),
    zoomOut: () => setZoom(steps.findLast(each => each < peek(zoom$) - 0.01) ?? limits.least),
    sight$,
    isWholeInSight$,
  }
}
