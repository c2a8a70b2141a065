/** Where the pointer is, whether it is a mouse or a finger, whether it moved while it was pressed, and pressed twice. */
import { batch } from '@preact/signals-core'
import { ObservableValue } from '../reactive/observable'
import type { Scope } from '../reactive/scope'
import { followMovedPress } from './moved-press'

/** From this many pixels on, a press is a drag: the click that ends it is not meant for what lies under it. */
const clickTolerance = 5

/**
 * In milliseconds: a press in the place of the last one that comes sooner was not meant for what is there now. People
 * press everything twice, and look first where they mean to.
 */
const lookingTimes = {
  /** One row has made room for the next, and each is ticked or removed by the same button. */
  nextRow: 230,
  anything: 350,
  /** It lies over what was pressed, and has to be read. */
  opened: 800,
}
/** In pixels. Browsers count the clicks of a mouse themselves, but not all of them count taps. */
const tapTolerance = 20

/** Before all other listeners: they read the position of the event that they hear, and may keep it from going further. */
const first = { capture: true, passive: true }

type PointerLikeEvent = MouseEvent | TouchEvent

/** The position in the window. There is none once the last finger is lifted. */
const getClientX = (event: PointerLikeEvent): number | undefined =>
  'touches' in event ? event.touches[0]?.clientX : event.clientX
const getClientY = (event: PointerLikeEvent): number | undefined =>
  'touches' in event ? event.touches[0]?.clientY : event.clientY
const isMultiTouchGesture = (event: Event): boolean => 'touches' in event && (event as TouchEvent).touches.length > 1

// ---- Presses that follow each other. There is one pointer, so whoever hears of a press asks here.
let last: MouseEvent | undefined
let isSecond = false
const measureWay = (event: MouseEvent, { clientX, clientY }: MouseEvent) =>
  Math.max(Math.abs(event.clientX - clientX), Math.abs(event.clientY - clientY))
const isTap = (event: MouseEvent) => (event as PointerEvent).pointerType === 'touch'
/** For a press in the place of the last one: whether it comes too soon after something has changed there. */
export const isTooSoonFor = (what: keyof typeof lookingTimes, since: number, { timeStamp }: Event): boolean =>
  timeStamp - since < lookingTimes[what]
/** As browsers count it, in the time that people have set for it. */
const isDoubleClick = (event: MouseEvent) => event.detail > 1
/** For the `mousedown` of a click that follows another one at once: it moves the focus before that is handled. */
export const beginsSecondPress = (event: MouseEvent): boolean =>
  last !== undefined &&
  isTooSoonFor('anything', last.timeStamp, event) &&
  (isTap(event) ? measureWay(event, last) < tapTolerance : isDoubleClick(event))
/**
 * While a click is handled that follows another one at once, as many people press everything twice. It is not meant for
 * what the first one has moved under the pointer.
 */
export const isSecondPress = (): boolean => isSecond
/** For a click on what the first press has opened or closed: also one of somebody who presses twice slowly. */
export const endsDoublePress = (event: MouseEvent): boolean => isDoubleClick(event) || isSecond
/** For the `mousedown` of a click in the place of the last one, however long that is ago. */
export const isAtLastPress = (event: MouseEvent): boolean =>
  last !== undefined && measureWay(event, last) < (isTap(last) ? tapTolerance : clickTolerance)
/** Whoever has done something else in between, such as going back, means the next press wherever it is. */
export const forgetLastPress = (): void => {
  last = undefined
}

function followPresses(scope: Scope): void {
  last = undefined
  let isNewPress = false
  scope.listen(window, 'pointerdown', () => (isNewPress = true), first)
  scope.listen<MouseEvent>(
    window,
    'click',
    event => {
      // The click that a label hands on to its field is the same press.
      if (!isNewPress || event === last) return
      isNewPress = false
      isSecond = beginsSecondPress(event)
      // Whoever goes on after a second press means what they do.
      if (!isSecond) last = event
      scope.after(0, () => (isSecond = false))
    },
    first,
  )
}

export function makePointer(scope: Scope) {
  const clientX$ = ObservableValue<number | undefined>(undefined)
  const clientY$ = ObservableValue<number | undefined>(undefined)
  let press: { x: number; y: number } | undefined
  let didMove = false

  function follow(event: PointerLikeEvent): void {
    if (isMultiTouchGesture(event)) return
    const x = getClientX(event)
    const y = getClientY(event)
    batch(() => {
      clientX$.setValue(x)
      clientY$.setValue(y)
    })
    if (press && x !== undefined && y !== undefined)
      didMove ||= Math.max(Math.abs(x - press.x), Math.abs(y - press.y)) > clickTolerance
  }

  for (const type of ['mousemove', 'touchmove', 'touchstart', 'touchend']) scope.listen(window, type, follow, first)
  scope.listen<MouseEvent>(
    window,
    'mousedown',
    event => {
      press = { x: event.clientX, y: event.clientY }
      didMove = false
    },
    first,
  )
  // Of a drag of the browser's own nobody hears the release.
  for (const type of ['mouseup', 'dragend']) scope.listen(window, type, () => (press = undefined), first)
  // What a key presses afterwards is meant, and brings a click as well.
  const forgetDrag = () => {
    if (!press) didMove = false
  }
  scope.listen(window, 'keydown', forgetDrag, first)

  followMovedPress(scope, () => didMove)
  followPresses(scope)

  return {
    clientX$: clientX$.readOnly(),
    clientY$: clientY$.readOnly(),
    getClientX,
    getClientY,
    isMultiTouchGesture,
    /** True for the click that ends a drag. */
    didCursorMoveDuringLastClick: (): boolean => didMove,
  }
}
