/**
 * `DragAndDropEvents`: decides when a press becomes a drag, and how it ends. Moves nothing and draws nothing.
 * A mouse drags after a few pixels. A finger scrolls, unless it rests first or holds a handle.
 * Always true: every "drag" is followed by "drop" or "cancel", and then by "dragend".
 */
import { type Observable, ObservableValue, type Stop } from '../reactive/observable'
import type { Scope } from '../reactive/scope'
import type { Point } from '../utils/tween'
import { uniqueName } from '../utils/unique-name'
import { listenDuringPress } from './listen-during-press'

export interface DragStart {
  /** Where it was pressed, in the window. */
  startX: number
  startY: number
  dragTarget: Element
  isTouch: boolean
}

interface DragEvents {
  /** Preventing its default refuses the drag. */
  drag: DragStart
  drop: null
  cancel: null
  dragend: null
}

interface DragDetection {
  element: HTMLElement
  /** What the pressed element must lie in, or a test of it that only the answer false fails. */
  draggable: string | ((pressed: Element) => unknown)
  /** What is there for nothing but dragging, so that a finger need not rest on it. It needs `touch-action: none`. */
  handle?: string
}

export interface DragAndDropEvents {
  on<Name extends keyof DragEvents>(name: Name, listener: (event: CustomEvent<DragEvents[Name]>) => void): Stop
  isDragInProgress(): boolean
  /** Where the pointer is, or was last. */
  readonly point$: Observable<Point>
  cancel(): void
}

/** In pixels, and in milliseconds. */
const [minDistancePx, restingTime] = [5, 500]
const first = { capture: true, passive: false }
/** Of draggable things inside each other, the innermost has the press. */
const taken = new WeakSet<Event>()

export function DragAndDropEvents(scope: Scope, { element, draggable, handle }: DragDetection): DragAndDropEvents {
  const keys = scope.service('TavrikGlobalEventService')
  const namespace = uniqueName('tavrik-dnd-logic')
  const listeners = new EventTarget()
  const point$ = ObservableValue<Point>({ x: 0, y: 0 })
  const isDraggable = (pressed: Element) =>
    typeof draggable === 'string' ? pressed.closest(draggable) !== null : draggable(pressed) !== false
  const emit = (name: keyof DragEvents, detail?: DragStart) =>
    listeners.dispatchEvent(new CustomEvent(name, { detail, cancelable: name === 'drag' }))
  let press: Scope | undefined
  let isActive = false

  function end(how: 'drop' | 'cancel'): void {
    const wasActive = isActive
    isActive = false
    press?.end()
    press = undefined
    if (!wasActive) return
    emit(how)
    emit('dragend')
  }

  function begin(life: Scope, start: DragStart, pointerId: number): void {
    isActive = true
    life.own(keys.requestExclusiveKeyListenerAccess(namespace))
    swallowLastClick(scope)
    if (start.isTouch) {
      keepFromScrolling(life, start.dragTarget)
      // A finger is bound to what it touched, and is lost when that is drawn elsewhere.
      document.documentElement.setPointerCapture(pointerId)
    }
    if (!emit('drag', start)) end('cancel')
    else if (start.isTouch) void scope.service('DeviceShell')?.haptics?.selection()
  }

  function follow(down: PointerEvent, pressed: Element): void {
    const life = scope.child('press')
    press = life
    const start = {
      startX: down.clientX,
      startY: down.clientY,
      dragTarget: pressed,
      isTouch: down.pointerType !== 'mouse',
    }
    const mustRest = start.isTouch && !(handle && pressed.closest(handle))
    const hear = (type: string, listener: (event: PointerEvent) => void) =>
      listenDuringPress<PointerEvent>(
        life,
        window,
        type,
        event => event.pointerId === down.pointerId && listener(event),
        first,
      )
    point$.setValue({ x: down.clientX, y: down.clientY })

    hear('pointermove', ({ clientX: x, clientY: y }) => {
      point$.setValue({ x, y })
      if (isActive || Math.max(Math.abs(x - start.startX), Math.abs(y - start.startY)) < minDistancePx) return
      if (mustRest) end('cancel')
      else begin(life, start, down.pointerId)
    })
    hear('pointerup', () => end('drop'))
    hear('pointercancel', () => end('cancel'))
    listenDuringPress(life, window, 'blur', () => end('cancel'))
    // Links and pictures would begin a drag of the browser's own, which ends ours.
    listenDuringPress(life, window, 'dragstart', event => event.preventDefault(), first)
    if (start.isTouch) {
      listenDuringPress(life, window, 'contextmenu', event => event.preventDefault(), first)
      life.after(restingTime, () => isActive || begin(life, start, down.pointerId))
      return
    }
    const cancelByEscape = (event: KeyboardEvent) => {
      if (!keys.isEscapeKey(event)) return
      keepFromOthers(event)
      end('cancel')
    }
    listenDuringPress(life, window, 'keydown', cancelByEscape, first)
  }

  scope.listen<PointerEvent>(element, 'pointerdown', event => {
    const pressed = event.target as HTMLElement
    if (
      press ||
      taken.has(event) ||
      !event.isPrimary ||
      event.button !== 0 ||
      isTypedIn(pressed) ||
      !isDraggable(pressed)
    )
      return
    taken.add(event)
    follow(event, pressed)
  })
  // A browser decides when the finger comes down whether it will ask before it scrolls: it does where somebody listens.
  scope.listen(element, 'touchmove', () => {}, { passive: false })
  scope.own(() => end('cancel'))

  return {
    on(name, listener) {
      listeners.addEventListener(name, listener as EventListener)
      return () => listeners.removeEventListener(name, listener as EventListener)
    },
    isDragInProgress: () => isActive,
    point$: point$.readOnly(),
    cancel: () => end('cancel'),
  }
}

/** There a press sets the caret, and a drag selects. */
const isTypedIn = (pressed: HTMLElement): boolean => pressed.isContentEditable || pressed.matches('input, textarea')

function keepFromOthers(event: Event): void {
  if (event.cancelable) event.preventDefault()
  event.stopPropagation()
}

/** Touches go on to their first element when that has left the page, and from there they reach no window. */
function keepFromScrolling(scope: Scope, touched: Element): void {
  for (const target of [window, touched]) listenDuringPress(scope, target, 'touchmove', keepFromOthers, first)
}

/** The release brings a click, also long after Escape. The next press or key is meant again. */
function swallowLastClick(scope: Scope): void {
  const life = scope.child('last click')
  listenDuringPress(life, window, 'click', keepFromOthers, first)
  listenDuringPress(life, window, 'touchend', event => event.cancelable && event.preventDefault(), first)
  for (const type of ['mouseup', 'touchend', 'pointercancel'])
    listenDuringPress(life, window, type, () => life.after(0, () => life.end()), first)
  listenDuringPress(life, window, 'pointerdown', () => life.end(), first)
}
