/** Where the focus goes when dialogs come and go. Inside an open one it stays. */
import { device } from '#client/core'

const pressable = 'a[href], button, input, select, textarea, summary, iframe, [contenteditable], [tabindex]'
const writable = 'input:not([type=checkbox], [type=radio], [type=button]), textarea, select, [contenteditable]'

/** Editable text is one without saying so. */
const isTabStop = (element: HTMLElement) =>
  element.tabIndex >= 0 || (element.isContentEditable && !element.hasAttribute('tabindex'))

function reachable(within: Element, selector = pressable): HTMLElement[] {
  const isReachable = (element: HTMLElement) =>
    isTabStop(element) &&
    !element.matches(':disabled, [inert] *') &&
    element.checkVisibility({ visibilityProperty: true })
  return [...within.querySelectorAll<HTMLElement>(selector)].filter(isReachable)
}

export const focusedElement = (): HTMLElement | null =>
  document.activeElement === document.body ? null : (document.activeElement as HTMLElement | null)

/** Phones open their keyboard for a field, which hides half of the dialog: there people choose for themselves. */
export function focusInto(box: HTMLElement, page: Element, isForm: boolean): void {
  if (page.contains(document.activeElement)) return
  const wanted =
    page.querySelector<HTMLElement>('[autofocus]') ??
    (isForm && !device.isPhone ? reachable(page, writable)[0] : undefined)
  ;(wanted ?? box).focus({ preventScroll: true })
}

/**
 * Gives it back, unless people have put it elsewhere meanwhile. What had it may be gone, such as a button that was there
 * only until the dialog had an answer: then the dialog around it takes the focus as when it opened.
 */
export function returnFocus(from: Element, to: Element | null | undefined, around?: HTMLElement | null): void {
  const present = focusedElement()
  if (present && !from.contains(present)) return
  const target = to?.isConnected ? (to.matches(pressable) ? to : reachable(to)[0]) : undefined
  if (target instanceof HTMLElement) target.focus({ preventScroll: true })
  else if (to && !to.isConnected && around?.isConnected)
    (around.querySelector<HTMLElement>('[autofocus]:not([inert] *)') ?? around).focus({ preventScroll: true })
  else present?.blur()
}

/** Tab goes round inside the box. */
export function keepFocusInside(box: HTMLElement, event: KeyboardEvent): void {
  const all = reachable(box)
  const present = focusedElement()
  const isInside = present && present !== box && box.contains(present)
  const [first, last] = [all[0], all.at(-1)]
  const next = event.shiftKey
    ? !isInside || present === first
      ? last
      : undefined
    : !isInside
      ? first
      : present === last
        ? first
        : undefined
  if (!next && all.length) return
  event.preventDefault()
  next?.focus()
}

/** A phone's keyboard takes part of the window away. */
export const isKeyboardOpen = (): boolean =>
  (device.isPhone || device.isTablet) && (visualViewport?.height ?? innerHeight) < innerHeight * 0.8
