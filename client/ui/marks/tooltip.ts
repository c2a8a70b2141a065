/**
 * Names what shows an icon alone, for people who rest the mouse on it or come by with the keyboard. One tip and one set
 * of listeners serve the whole page. Fingers have none: what they need to know stands there as a word.
 */
import './tooltip.css'
import type { Scope } from '#client/core'

/**
 * `<button {...tip('New task', 'N')}>`: with the keys that do the same. The element needs a name of its own besides.
 */
export const tip = (label: string | undefined, keys?: string) => ({ 'data-tip': label, 'data-tip-keys': keys })

/** A word that had to give way beside its icon is one pixel wide. */
const hiddenWordOf = (element: Element): string | undefined => {
  const word = element.querySelector<HTMLElement>(':scope > .ui-word')
  return word?.offsetWidth === 1 ? (word.textContent ?? undefined) : undefined
}

/** In milliseconds. Whoever reads one tip and moves on gets the next one at once. */
const [patience, memory] = [500, 300]
const distance = 6

export function showTips(scope: Scope, body: HTMLElement = document.body): void {
  let shown: { element: HTMLElement; tip: HTMLElement } | undefined
  let forget = () => {}
  let hiddenAt = Number.NEGATIVE_INFINITY

  const hide = () => {
    forget()
    if (!shown) return
    shown.tip.remove()
    shown = undefined
    hiddenAt = performance.now()
  }
  const offer = (event: Event) => {
    const element = (event.target as Element).closest<HTMLElement>('[data-tip], button:has(> .ui-word)')
    if (element === shown?.element) return
    hide()
    if (!element || (event.type === 'focusin' && !element.matches(':focus-visible'))) return
    if (!element.dataset.tip && !hiddenWordOf(element)) return
    forget = scope.after(performance.now() - hiddenAt < memory ? 0 : patience, () => {
      if (element.isConnected) shown = { element, tip: draw(element, body) }
    })
  }
  for (const type of ['mouseover', 'focusin']) scope.listen(body, type, offer)
  for (const type of ['mousedown', 'keydown', 'wheel', 'focusout'])
    scope.listen(body, type, hide, { capture: true, passive: true })
  scope.own(hide)
}

function draw(element: HTMLElement, body: HTMLElement): HTMLElement {
  const tip = document.createElement('div')
  tip.className = 'ui-tooltip'
  tip.popover = 'manual'
  // Whoever can't see it heard the element's name already.
  tip.ariaHidden = 'true'
  tip.textContent = element.dataset.tip ?? hiddenWordOf(element) ?? ''
  if (element.dataset.tipKeys)
    tip.append(Object.assign(document.createElement('kbd'), { textContent: element.dataset.tipKeys }))
  body.append(tip)
  tip.showPopover()
  place(tip, element.getBoundingClientRect())
  return tip
}

/** Below the element, or above where the page ends; never beyond its sides. */
function place(tip: HTMLElement, { left, top, bottom, width }: DOMRect): void {
  const { offsetWidth, offsetHeight, style } = tip
  const hasRoom = bottom + distance + offsetHeight < innerHeight
  style.top = `${hasRoom ? bottom + distance : top - distance - offsetHeight}px`
  style.left = `${Math.min(Math.max(left + width / 2 - offsetWidth / 2, distance), innerWidth - offsetWidth - distance)}px`
}
