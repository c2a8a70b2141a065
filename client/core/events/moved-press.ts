import type { Scope } from '../reactive/scope'

const takesText = (element: Element | null): boolean =>
  element instanceof HTMLInputElement ||
  element instanceof HTMLTextAreaElement ||
  (element instanceof HTMLElement && element.isContentEditable)

const placeOf = (element: Element): string => {
  const { x, y } = element.getBoundingClientRect()
  return `${x} ${y}`
}

/**
 * Leaving a field can fold its tools up, or add a line, which moves what is being pressed from under the pointer. The
 * browser then gives the click to whatever surrounds both places, and nothing happens. So it is handed to what was
 * pressed.
 */
export function followMovedPress(scope: Scope, didMove: () => boolean): void {
  let press: { target: Element; place: string; field: Element } | undefined
  let missed: Element | undefined

  function handOn(event: MouseEvent): void {
    const target = missed
    missed = undefined
    // The press itself would have brought the caret there.
    if (target instanceof HTMLElement && takesText(target)) target.focus()
    target?.dispatchEvent(new MouseEvent('click', event))
  }
  const first = { capture: true }
  scope.listen<PointerEvent>(
    window,
    'pointerdown',
    ({ target, isPrimary, button }) => {
      const field = document.activeElement
      missed = press = undefined
      if (!isPrimary || button !== 0 || !(target instanceof Element) || !field || !takesText(field)) return
      if (!field.contains(target)) press = { target, place: placeOf(target), field }
    },
    first,
  )
  scope.listen<MouseEvent>(
    window,
    'mouseup',
    event => {
      if (!press || didMove()) return
      const { target, place, field } = press
      press = undefined
      const isBelow = event.target instanceof Node && target.contains(event.target)
      if (isBelow || !target.isConnected || field === document.activeElement || placeOf(target) === place) return
      missed = target
      // Not each browser has a click for two elements.
      scope.after(0, () => handOn(event))
    },
    first,
  )
  scope.listen<MouseEvent>(
    window,
    'click',
    event => {
      if (!missed) return
      event.preventDefault()
      event.stopImmediatePropagation()
      handOn(event)
    },
    first,
  )
}
