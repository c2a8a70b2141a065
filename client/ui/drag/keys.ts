/** A drag by keys alone. */
import type { Scope } from '#client/core'

/** One press of an arrow. `x` is on the screen; `forwards` is the same in the direction in which people read. */
export interface ArrowStep {
  x: -1 | 0 | 1
  y: -1 | 0 | 1
  forwards: -1 | 0 | 1
}

const arrows: Partial<Record<string, Pick<ArrowStep, 'x' | 'y'>>> = {
  ArrowLeft: { x: -1, y: 0 },
  ArrowRight: { x: 1, y: 0 },
  ArrowUp: { x: 0, y: -1 },
  ArrowDown: { x: 0, y: 1 },
}

export function isLiftKey(
  { key, shiftKey, ctrlKey, metaKey, altKey, repeat, target }: KeyboardEvent,
  isOnHandle: boolean,
): boolean {
  if (ctrlKey || metaKey || altKey || repeat) return false
  if (isOnHandle) return key === ' ' || key === 'Enter'
  return (
    key === ' ' &&
    (shiftKey ||
      !(target as Element).matches('button, input, select, summary, [role=button], [role=checkbox], [role=tab]'))
  )
}

/**
 * Hears before everybody else, and lets no key through: the focus may get lost while what is dragged is drawn
 * elsewhere.
 */
export function followKeys(
  scope: Scope,
  element: Element,
  end: (isDropped: boolean) => void,
  onStep: (step: ArrowStep) => void,
): void {
  const isRightToLeft = getComputedStyle(element).direction === 'rtl'
  const hear = (event: KeyboardEvent) => {
    const arrow = arrows[event.key]
    if (event.key === 'Tab') return end(false)
    event.stopPropagation()
    if (event.ctrlKey || event.metaKey) return
    event.preventDefault()
    if (arrow) onStep({ ...arrow, forwards: (isRightToLeft && arrow.x ? -arrow.x : arrow.x) as ArrowStep['forwards'] })
    else if (event.key === 'Escape') end(false)
    else if (!event.repeat && (event.key === ' ' || event.key === 'Enter')) end(true)
  }
  scope.listen(window, 'keydown', hear, { capture: true })
  scope.listen(window, 'pointerdown', () => end(false), { capture: true })
  scope.listen(window, 'blur', () => end(false))
}
