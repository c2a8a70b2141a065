/**
 * The one way in which things are dragged: by mouse, by finger, and by keys. It knows nothing of what a drop means.
 *
 *     const drags = directive(dragging(scope, { draggable: '.row', start: drag => {
 *       const copy = followWithCopy(drag)
 *       scrollAtEdges(drag)
 *       return {
 *         onMove: point => over$.setValue(rowAt(point)),
 *         onDrop: () => save(over$.getValue()),
 *         settle: () => copy.glideTo(drag.element),
 *       }
 *     } }))
 *
 * Space lifts what has the focus (with Shift where Space would press it), arrows move, Space or Enter drops, Escape
 * puts back.
 * Always true: no node that a component owns is moved. People see a copy, and the drop changes the data.
 */
import './drag.css'
import {
  clearTextSelection,
  DragAndDropEvents,
  findService,
  isSomeKindOfInput,
  type Observable,
  ObservableValue,
  type Point,
  peek,
  type Scope,
  type Stop,
  tavrikIsOnMobile,
  text,
} from '#client/core'
import type texts from '#localization/en/ui.drag.json'
import { changeByTouch } from '../touch/changed-by-touch'
import { announce } from './announce'
import { type ArrowStep, followKeys, isLiftKey } from './keys'

export interface Drag {
  /** Ends once all has settled: hand it whatever shows during the drag. */
  readonly scope: Scope
  /** What matched `draggable`. */
  readonly element: HTMLElement
  readonly by: 'mouse' | 'touch' | 'keys'
  /** In the window. With keys it begins in the middle of the element. After the drop the point stays where it was. */
  readonly start: Point
  readonly point$: Observable<Point>
  /** False from the drop or cancel on, while things settle. */
  isHeld(): boolean
  /** Calls for each frame while it is held, with the milliseconds since the last. */
  onFrame(action: (elapsed: number) => void): void
  /** Says that it has come to another place: a tick under the finger, and these words for those who can't see it. */
  tell(place: string): void
  cancel(): void
}

export interface DragHandlers {
  /** The pointer has moved, or what lies under it has scrolled. At most once a frame. */
  onMove?(point: Point): void
  /**
   * An arrow was pressed. Answer with where that leads the point, to have `onMove` do the rest; or move by yourself.
   */
  onStep?(step: ArrowStep): Point | undefined
  /** A promise is waited for. Its failure is for the caller or the store to show. */
  onDrop(): unknown
  /** By Escape, by the system, or because the screen changes. */
  onCancel?(): void
  /** The last motion, after either. */
  settle?(isDropped: boolean): unknown
}

export interface Dragging {
  /** The selector of what can be dragged, or what finds it from the pressed element. */
  draggable: string | ((pressed: Element) => HTMLElement | null | undefined)
  /** Without an answer there is no drag. Without `onStep` there is none by keys. */
  start(drag: Drag): DragHandlers | undefined
  /** On the body while it is held. */
  inProgressClass?: string
}

declare module '#client/core' {
  interface ApplicationEvents {
    'tavrik-ui-drag-and-drop.drag': [element: HTMLElement]
    'tavrik-ui-drag-and-drop.dragend': [element: HTMLElement]
    /** The swipe from the edge that leads back, in the phone app. */
    'tavrik-swipe-navigation:start': []
    'tavrik-swipe-navigation:end': []
  }
  interface Texts extends DragTexts {}
}
type DragTexts = typeof texts

export const handleSelector = '[data-drag-handle]'
/** A person's picture is dragged by itself, whatever it lies on. */
export const personSelector = '[drag-to-assign-user-id]'

interface Running {
  end(isDropped: boolean): void
}
/** One drag on the page. The next one cuts short what still settles. */
let last: Drag | undefined

export const dragging =
  (scope: Scope, options: Dragging) =>
  (area: HTMLElement): Stop => {
    const life = scope.child('dragging')
    const { draggable } = options
    const find = (pressed: Element) => {
      if (last?.isHeld() || pressed.closest('.tavrik-ui-swipe-menu-container')) return undefined
      if (!tavrikIsOnMobile && draggable !== personSelector && pressed.closest(personSelector)) return undefined
      const found = typeof draggable === 'string' ? pressed.closest<HTMLElement>(draggable) : draggable(pressed)
      return found && area.contains(found) ? found : undefined
    }
    const pointer = DragAndDropEvents(life, {
      element: area,
      draggable: pressed => find(pressed) !== undefined,
      handle: handleSelector,
    })
    let running: Running | undefined

    pointer.on('drag', event => {
      const { dragTarget, startX: x, startY: y, isTouch } = event.detail
      const element = find(dragTarget)
      running = element && run(life, options, { element, by: isTouch ? 'touch' : 'mouse', start: { x, y }, pointer })
      if (!running) event.preventDefault()
    })
    pointer.on('drop', () => running?.end(true))
    pointer.on('cancel', () => running?.end(false))

    life.listen<KeyboardEvent>(area, 'keydown', event => {
      const target = event.target as HTMLElement
      const element =
        !event.defaultPrevented &&
        !isSomeKindOfInput(target) &&
        isLiftKey(event, target.matches(handleSelector)) &&
        find(target)
      if (!element) return
      const { left, top, width, height } = element.getBoundingClientRect()
      if (!run(life, options, { element, by: 'keys', start: { x: left + width / 2, y: top + height / 2 } })) return
      event.preventDefault()
      event.stopPropagation()
    })
    return () => life.end()
  }

type Beginning = Pick<Drag, 'element' | 'by' | 'start'> & { pointer?: DragAndDropEvents }

function run(outer: Scope, options: Dragging, { element, by, start, pointer }: Beginning): Running | undefined {
  last?.scope.end()
  const scope = outer.child('drag')
  const held = scope.child('held')
  const point$ = ObservableValue(pointer ? peek(pointer.point$) : start)
  const frames: ((elapsed: number) => void)[] = []
  const drag: Drag = {
    scope,
    element,
    by,
    start,
    point$: point$.readOnly(),
    isHeld: () => !held.isEnded,
    onFrame: action => void frames.push(action),
    tell(place) {
      if (by === 'keys') announce(place)
      if (by === 'touch') void scope.service('DeviceShell')?.haptics?.selection()
    },
    cancel: () => (pointer ? pointer.cancel() : end(false)),
  }
  const handlers = options.start(drag)
  if (!handlers || (by === 'keys' && !handlers.onStep)) return void scope.end()
  last = drag
  scope.own(() => (last = undefined))

  let hasMoved = by !== 'keys'
  const move = () => {
    if (!hasMoved) return
    hasMoved = false
    handlers.onMove?.(peek(point$))
  }
  const moveTo = (point: Point) => {
    point$.setValue(point)
    hasMoved = true
  }
  function end(isDropped: boolean): void {
    if (held.isEnded || !handlers) return
    if (isDropped) move()
    held.end()
    if (by === 'keys') announce(text(isDropped ? 'UI.DRAG.DROPPED' : 'UI.DRAG.CANCELLED'))
    const drop = () => (by === 'touch' ? changeByTouch(scope, () => handlers.onDrop()) : handlers.onDrop())
    void settle(isDropped ? drop() : handlers.onCancel?.(), handlers, isDropped).finally(() => scope.end())
  }

  if (pointer) {
    held.own(pointer.point$.onChange(moveTo))
    held.listen(window, 'scroll', () => (hasMoved = true), { capture: true })
    // Long lists scroll without that event.
    for (const type of ['wheel', 'tavrik-ui-drag-scroll'])
      held.listen(window, type, () => (hasMoved = true), { capture: true, passive: true })
  } else {
    announce(text('UI.DRAG.LIFTED'))
    followKeys(held, element, end, step => {
      const point = handlers.onStep?.(step)
      if (point) moveTo(point)
      move()
    })
  }
  eachFrame(held, elapsed => {
    move()
    for (const action of frames) action(elapsed)
  })
  tellPage(held, drag, options.inProgressClass)
  return { end }
}

async function settle(result: unknown, handlers: DragHandlers, isDropped: boolean): Promise<void> {
  const [outcome] = await Promise.allSettled([result])
  // What the change draws is there by the next frame.
  await new Promise(requestAnimationFrame)
  await handlers.settle?.(isDropped && outcome.status === 'fulfilled')
}

function eachFrame(scope: Scope, action: (elapsed: number) => void): void {
  let before: number | undefined
  let frame = requestAnimationFrame(function next(now) {
    frame = requestAnimationFrame(next)
    action(now - (before ?? now))
    before = now
  })
  scope.own(() => cancelAnimationFrame(frame))
}

/** What the rest of the page must know of a drag, and what of it ends one. */
function tellPage(held: Scope, { element, by, cancel }: Drag, inProgressClass: string | undefined): void {
  const bus = held.service('ApplicationEventBus')
  const marks = [by === 'keys' ? [] : 'tavrik-ui-dragging', inProgressClass ?? []].flat()
  // The element itself may be gone at the end.
  const around = element.parentElement
  const tellBoards = (when: 'start' | 'end') =>
    by === 'touch' && around?.dispatchEvent(new Event(`tavrik-mobile-drag-and-drop:${when}`, { bubbles: true }))
  clearTextSelection()
  document.body.classList.add(...marks)
  bus.emit('tavrik-ui-drag-and-drop.drag', element)
  tellBoards('start')
  held.own(() => {
    document.body.classList.remove(...marks)
    bus.emit('tavrik-ui-drag-and-drop.dragend', element)
    tellBoards('end')
  })
  held.own(bus.on('tavrik-swipe-navigation:start', cancel))
  const stop = findService(held, 'TavrikRouter')?.transitionService.onSuccess({}, () => void held.after(0, cancel))
  held.own(() => stop?.())
}
