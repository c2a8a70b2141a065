/** With a mouse, boards are moved by holding their ground, as a map is. */
import { listenDuringPress, type Scope, type Stop, tavrikIsOnMobile } from '#client/core'

interface DragScrollableOptions {
  /** What the pressed element must be. */
  only?: string
  /** What has a use of its own for a drag, such as the cards while people may move them. Asked at each press. */
  ignored?: () => readonly string[]
}

/** In pixels. From there on it was a drag, and the click at its end opens nothing. */
const clickTolerance = 5

export const dragScrollable =
  (scope: Scope, { only, ignored = () => [] }: DragScrollableOptions = {}) =>
  (element: HTMLElement): Stop | undefined => {
    if (tavrikIsOnMobile) return undefined
    const life = scope.child('drag scrolling')
    const { isRightClick } = life.service('TavrikGlobalEventService')
    let drag: Scope | undefined

    const hasOwnUse = (pressed: Element) =>
      (only && !pressed.matches(only)) ||
      pressed === document.activeElement ||
      ['.virtual-scroller-scrollbar-rail-x', '.virtual-scroller-scrollbar-rail-y', ...ignored()].some(selector =>
        pressed.closest(selector),
      )

    life.listen<MouseEvent>(element, 'mousedown', press => {
      if (drag || isRightClick(press) || hasOwnUse(press.target as Element)) return
      const { cursor, scrollSnapType } = element.style
      let last: MouseEvent = press
      let isDrag = false
      element.style.cursor = 'grabbing'
      element.style.scrollSnapType = 'none'
      drag = life.child('drag')
      drag.own(() => {
        Object.assign(element.style, { cursor, scrollSnapType })
        drag = undefined
      })
      listenDuringPress<MouseEvent>(drag, document, 'mousemove', event => {
        const x = event.clientX - last.clientX
        const y = event.clientY - last.clientY
        last = event
        isDrag ||=
          Math.max(Math.abs(event.clientX - press.clientX), Math.abs(event.clientY - press.clientY)) > clickTolerance
        element.scrollTop -= y
        element.scrollLeft -= x
      })
      const end = () => {
        drag?.end()
        if (isDrag) preventNextClick(life, element)
      }
      listenDuringPress(drag, document, 'mouseup', end)
      listenDuringPress(drag, document.body, 'mouseleave', end)
    })
    return () => life.end()
  }

/** It comes with the release, if at all: a click after that is meant. */
function preventNextClick(scope: Scope, element: HTMLElement): void {
  const prevent = (event: Event) => {
    event.preventDefault()
    event.stopPropagation()
  }
  element.addEventListener('click', prevent, { capture: true, once: true })
  scope.after(0, () => element.removeEventListener('click', prevent, { capture: true }))
}
