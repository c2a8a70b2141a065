import { minBy } from 'es-toolkit'
import type { Scope, Stop } from '#client/core'
import { focusedElement, reachable } from '../dialog/focus'

/** Whether one stands on that side of the other. Pixels are shared where they touch. */
const sides: Readonly<Partial<Record<string, (one: DOMRect, other: DOMRect) => boolean>>> = {
  ArrowDown: (one, other) => one.top > other.bottom - 2,
  ArrowUp: (one, other) => one.bottom < other.top + 2,
  ArrowRight: (one, other) => one.left > other.right - 2 && one.top === other.top,
  ArrowLeft: (one, other) => one.right < other.left + 2 && one.top === other.top,
}
/** The next line is nearer than anything behind it. */
const distanceOf = (one: DOMRect, other: DOMRect) =>
  Math.abs(one.top - other.top) * 10_000 + Math.abs(one.left - other.left)

/**
 * Among many buttons arrows, Home and End move the focus, by where they stand, and Tab leads past all of them: nobody
 * walks through a hundred pages to the text behind them. `selector` names those that count.
 *
 *     const moves = directive(movesAmong(scope, 'button'))
 */
export const movesAmong =
  (scope: Scope, selector: string) =>
  (box: HTMLElement): Stop =>
    scope.listen<KeyboardEvent>(box, 'keydown', event => {
      const { key, shiftKey, ctrlKey, metaKey, altKey } = event
      const present = focusedElement()
      if (ctrlKey || metaKey || altKey || !present?.matches(selector)) return
      const all = reachable(box, selector)
      const placeOf = (element: HTMLElement) => element.getBoundingClientRect()
      // The elements of a long list are used again, and stand in another order while it scrolls.
      const first = () => minBy(all, element => placeOf(element).top)
      const last = () => minBy(all.toReversed(), element => -placeOf(element).top)
      // From there the browser finds the way out.
      if (key === 'Tab') (shiftKey ? first() : last())?.focus({ preventScroll: true })
      if (shiftKey) return
      const from = placeOf(present)
      const isThere = sides[key]
      const beside = isThere && all.filter(element => isThere(placeOf(element), from))
      const ends: Readonly<Partial<Record<string, typeof first>>> = { Home: first, End: last }
      const next = ends[key]?.() ?? minBy(beside ?? [], each => distanceOf(placeOf(each), from))
      if (!next) return
      event.preventDefault()
      next.focus()
    })
