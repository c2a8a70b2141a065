/*
 * Turns wheel, touch and key events on a container into calls to one `TavrikZoomLogic`, whose
 * transformation is written straight to the style of the container's first child. Three followers,
 * for mouse, fingers and keys, share that logic and one `gesture` pair: `begin` marks the
 * container as moving, and `end` clears the mark and springs a scale below 1 back to 1. Movements
 * are measured from the event before, so a follower that pans or pinches remembers the last one.
 * Listeners and timers hang on a child scope that ends when the directive is stopped.
 */
import './zoom.css'
import type { ComponentChildren } from 'preact'
import { component, directive, listenDuringPress, type Scope, type Stop, text } from '#client/core'
import { spanOf } from './pinch'
import { TavrikZoomLogic, type ZoomLogic } from './zoom-logic'

interface ZoomContainerProps {
  /** Names what is magnified. */
  label: string
  children: ComponentChildren
}

/**
 * Magnifies a picture by Ctrl and the wheel, two fingers or keys; it is then moved by holding it. Smaller than at first
 * it does not stay.
 */
export const ZoomContainer = component<ZoomContainerProps>('tavrikUiZoomContainer', ({ label$, children$ }, scope) => {
  const zooms = directive((container: HTMLElement) => {
    const life = scope.child('zoom')
    const content = container.firstElementChild as HTMLElement
    const logic = TavrikZoomLogic({ getPosition: () => content.getBoundingClientRect() })
    // Written at once: the next event measures, and may come before a drawing would.
    const stop = logic.transformation$.stream(({ originX, originY, translateX, translateY, scale }) => {
      content.style.transformOrigin = `${originX}px ${originY}px`
      // The logic's scale and shift are both in this matrix. `getPosition` measures the content
      // with it applied, so it has to be current before the next zoom.
      content.style.transform = `matrix(${scale}, 0, 0, ${scale}, ${translateX}, ${translateY})`
      container.classList.toggle('is-zoomed', scale > 1)
    })
    life.own(stop)
    const gesture = {
      begin: () => container.classList.add('is-moving'),
      end() {
        container.classList.remove('is-moving')
        // Exactly 1 and anything larger stay as they are.
        if (logic.isZoomedOut()) logic.reset()
      },
    }
    for (const follow of [followMouse, followFingers, followKeys]) follow(life, container, logic, gesture)
    return () => life.end()
  })
  return () => (
    // biome-ignore lint/a11y/useSemanticElements: it is no group of fields
    <div
      ref={zooms}
      class="tavrik-ui-zoom-container"
      role="group"
      // biome-ignore lint/a11y/noNoninteractiveTabindex: it hears keys
      tabIndex={0}
      aria-label={label$.getValue()}
      aria-description={text('UI.ZOOM.HOW')}
    >
      <div>{children$.getValue()}</div>
    </div>
  )
})

type Follow = (scope: Scope, container: HTMLElement, logic: ZoomLogic, gesture: { begin(): void; end(): void }) => void

/** In milliseconds. */
const [wheelRest, doubleTap] = [150, 300]

const followMouse: Follow = (scope, container, logic, gesture) => {
  let giveUp: Stop | undefined
  // One turn is one step: 18/17 of the scale inwards, 16/17 outwards, however large `deltaY` is.
  const turn = (event: WheelEvent) => {
    if (!event.ctrlKey) return
    event.preventDefault()
    gesture.begin()
    logic.zoom({ deltaScale: event.deltaY > 0 ? -1 : 1, x: event.clientX, y: event.clientY })
    // A wheel tells no end, so 150 ms without another turn count as one. Without stopping the old
    // timer, the picture would spring back in the middle of turning.
    giveUp?.()
    giveUp = scope.after(wheelRest, gesture.end)
  }
  scope.listen(container, 'wheel', turn, { passive: false })
  scope.listen<MouseEvent>(container, 'mousedown', down => {
    if (!logic.isZoomedIn() || down.button !== 0) return
    down.preventDefault()
    const pan = scope.child('pan')
    let last = down
    // Whatever ends the pan also ends the gesture, so `mouseup` has only to end the scope.
    pan.own(gesture.end)
    listenDuringPress<MouseEvent>(pan, window, 'mousemove', event => {
      gesture.begin()
      logic.panBy({ originX: event.clientX - last.clientX, originY: event.clientY - last.clientY })
      // Shifts add up from event to event: 100, 130, 150 pans by 30 and then by 20.
      last = event
    })
    listenDuringPress(pan, window, 'mouseup', () => pan.end())
  })
}

const followFingers: Follow = (scope, container, logic, gesture) => {
  let last: readonly Touch[] = []
  let tappedAt = Number.NEGATIVE_INFINITY
  const hear = (type: string, listener: (touches: readonly Touch[], event: TouchEvent) => void) => {
    // `last` is replaced after the listener has run, which therefore still sees the touches
    // before. As a lifted finger also updates it, panning goes on with the remaining one without a
    // jump.
    const take = (event: TouchEvent) => {
      event.stopPropagation()
      if (event.cancelable) event.preventDefault()
      const touches = [...event.touches]
      listener(touches, event)
      last = touches
    }
    scope.listen(container, type, take, { passive: false })
  }
  hear('touchstart', (touches, { timeStamp }) => {
    const isSecondTap = touches.length === 1 && timeStamp - tappedAt < doubleTap
    // A second tap clears the time, so taps at 1000, 1200 and 1400 ms reset once, and the third
    // counts as a first. A second finger clears it too.
    tappedAt = touches.length === 1 && !isSecondTap ? timeStamp : Number.NEGATIVE_INFINITY
    if (isSecondTap) logic.reset()
  })
  hear('touchmove', touches => {
    const [span, before, [finger], [earlier]] = [spanOf(touches), spanOf(last), touches, last]
    gesture.begin()
    // Fingers that part by 10 pixels give 1.5 steps, which is a scale about 1.09 times as large.
    if (span && before) logic.zoom({ ...span, deltaScale: 0.15 * (span.distance - before.distance) })
    else if (finger && earlier && logic.isZoomedIn())
      logic.panBy({ originX: finger.clientX - earlier.clientX, originY: finger.clientY - earlier.clientY })
  })
  // One of two fingers lifted is enough to end the gesture.
  for (const type of ['touchend', 'touchcancel']) hear(type, gesture.end)
}

const zoomKeys: Partial<Record<string, number>> = { '+': 4, '=': 4, '-': -4 }
const panKeys: Partial<Record<string, readonly [number, number]>> = {
  ArrowLeft: [40, 0],
  ArrowRight: [-40, 0],
  ArrowUp: [0, 40],
  ArrowDown: [0, -40],
}

const followKeys: Follow = (scope, container, logic, gesture) =>
  scope.listen<KeyboardEvent>(container, 'keydown', event => {
    const deltaScale = zoomKeys[event.key]
    // Arrows count only while magnified; otherwise they are left to the page.
    const way = logic.isZoomedIn() ? panKeys[event.key] : undefined
    if (event.ctrlKey || event.metaKey || event.altKey || !(deltaScale || way || event.key === '0')) return
    event.preventDefault()
    event.stopPropagation()
    // Keys have no pointer, so the middle of the container keeps its place.
    const { left, top, width, height } = container.getBoundingClientRect()
    gesture.begin()
    if (deltaScale) logic.zoom({ deltaScale, x: left + width / 2, y: top + height / 2 })
    else if (way) logic.panBy({ originX: way[0], originY: way[1] })
    else logic.reset()
    // One press of minus goes from 1 to 13/17, about 0.76, and this then brings it back to 1.
    scope.after(wheelRest, gesture.end)
  })
