import { minBy } from 'es-toolkit'
import type { Scope, Stop } from '#client/core'
import { focusedElement, reachable, writable } from '../dialog/focus'

interface Direction {
  /** Pixels are shared where two touch. */
  isThere(one: DOMRect, present: DOMRect): boolean
  isInLine(one: DOMRect, present: DOMRect): boolean
  /** The next line is nearer than anything behind it. */
  distance(one: DOMRect, present: DOMRect): number
}
const far = 10_000
const upright: Omit<Direction, 'isThere'> = {
  isInLine: (one, present) => one.left < present.right && one.right > present.left,
  distance: (one, present) => Math.abs(one.top - present.top) * far + Math.abs(one.left - present.left),
}
const level: Omit<Direction, 'isThere'> = {
  isInLine: (one, present) => one.top < present.bottom && one.bottom > present.top,
  distance: (one, present) => Math.abs(one.left - present.left) * far + Math.abs(one.top - present.top),
}
const ways: Readonly<Partial<Record<string, Direction>>> = {
  ArrowDown: { ...upright, isThere: (one, present) => one.top > present.bottom - 2 },
  ArrowUp: { ...upright, isThere: (one, present) => one.bottom < present.top + 2 },
  ArrowRight: { ...level, isThere: (one, present) => one.left > present.right - 2 },
  ArrowLeft: { ...level, isThere: (one, present) => one.right < present.left + 2 },
}
const placeOf = (element: HTMLElement) => element.getBoundingClientRect()

/** The elements of a long list are used again, and stand in another order while it scrolls. */
const findFirst = (all: readonly HTMLElement[]) => minBy(all, element => placeOf(element).top)
const findLast = (all: readonly HTMLElement[]) => minBy(all.toReversed(), element => -placeOf(element).top)
const ends: Readonly<Partial<Record<string, typeof findFirst>>> = { Home: findFirst, End: findLast }

function findBeside(all: readonly HTMLElement[], present: HTMLElement, direction?: Direction): HTMLElement | undefined {
  if (!direction) return undefined
  const from = placeOf(present)
  const there = all.filter(element => direction.isThere(placeOf(element), from))
  const inLine = there.filter(element => direction.isInLine(placeOf(element), from))
  return minBy(inLine.length ? inLine : there, element => direction.distance(placeOf(element), from))
}

const hasModifier = ({ ctrlKey, metaKey, altKey }: KeyboardEvent) => ctrlKey || metaKey || altKey

/** Arrows, Home and End move the focus among what fits the selector, by where it stands. */
export function moveByArrows(box: HTMLElement, selector: string, event: KeyboardEvent): void {
  const focused = focusedElement()
  const present = focused?.matches(writable) ? null : focused?.closest<HTMLElement>(selector)
  if (!present || event.shiftKey || hasModifier(event)) return
  const all = reachable(box, selector)
  const next = ends[event.key]?.(all) ?? findBeside(all, present, ways[event.key])
  if (!next) return
  event.preventDefault()
  next.focus()
}

/** The next one whose words begin so. */
function moveByLetter(box: HTMLElement, selector: string, event: KeyboardEvent): void {
  const present = focusedElement()?.closest<HTMLElement>(selector)
  if (!present || event.key.length !== 1 || event.key === ' ' || hasModifier(event)) return
  const all = reachable(box, selector)
  const place = all.indexOf(present) + 1
  const letter = event.key.toLocaleLowerCase()
  const next = [...all.slice(place), ...all.slice(0, place)].find(({ textContent }) =>
    textContent.trim().toLocaleLowerCase().startsWith(letter),
  )
  if (!next) return
  event.preventDefault()
  next.focus()
}

function noteScrolling(element: Element | undefined) {
  const all: { around: Element; top: number; left: number }[] = []
  for (let around = element?.parentElement; around; around = around.parentElement)
    all.push({ around, top: around.scrollTop, left: around.scrollLeft })
  return all
}

/**
 * For many buttons that lead elsewhere: arrows move among them, and Tab leads past all. Nobody walks through a hundred
 * pages to the text behind them. Tab comes to one that is in sight, so that nothing scrolls away.
 *
 *     const moves = directive(movesAmong(scope, 'button'))
 *
 * With `byLetter` a letter leads to the next one that begins with it, for choices that have no search.
 */
export const movesAmong =
  (scope: Scope, selector: string, { byLetter = false } = {}) =>
  (box: HTMLElement): Stop => {
    const life = scope.child('moves among')
    const isInSight = (element: HTMLElement) => {
      const { top, bottom } = placeOf(element)
      const around = placeOf(box)
      return top >= around.top && bottom <= around.bottom
    }
    /** What Tab found when it was pressed elsewhere. */
    let before:
      | { shown: readonly HTMLElement[]; isBackwards: boolean; scrolled: ReturnType<typeof noteScrolling> }
      | undefined
    const press = (event: KeyboardEvent) => {
      before = undefined
      if (event.key !== 'Tab' || box.contains(document.activeElement)) return
      const shown = reachable(box, selector).filter(isInSight)
      before = { shown, isBackwards: event.shiftKey, scrolled: noteScrolling(shown[0]) }
      // Browsers move the focus before anything else runs.
      life.after(0, () => (before = undefined))
    }
    life.listen<KeyboardEvent>(window, 'keydown', press, { capture: true })
    life.listen<FocusEvent>(box, 'focusin', ({ target }) => {
      const element = target as HTMLElement
      if (!before?.shown.length || !element.matches(selector) || before.shown.includes(element)) return
      const { shown, isBackwards, scrolled } = before
      before = undefined
      for (const { around, top, left } of scrolled) around.scrollTo({ top, left, behavior: 'instant' })
      ;(isBackwards ? findLast(shown) : findFirst(shown))?.focus({ preventScroll: true })
    })
    life.listen<KeyboardEvent>(box, 'keydown', event => {
      moveByArrows(box, selector, event)
      if (byLetter) moveByLetter(box, selector, event)
      if (event.key !== 'Tab' || hasModifier(event) || !focusedElement()?.matches(selector)) return
      // From there the browser finds the way out.
      reachable(box, selector)
        .at(event.shiftKey ? 0 : -1)
        ?.focus({ preventScroll: true })
    })
    return () => life.end()
  }
