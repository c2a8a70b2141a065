/** Where the focus goes when dialogs come and go. Inside an open one it stays. */
import { device } from '#client/core'
import { letTypeOver } from '../input/autofocus'

export const pressable = 'a[href], button, input, select, textarea, summary, iframe, [contenteditable], [tabindex]'
export const writable = 'input:not([type=checkbox], [type=radio], [type=button]), textarea, select, [contenteditable]'

/** Editable text is one without saying so. */
const isTabStop = (element: HTMLElement) =>
  element.tabIndex >= 0 || (element.isContentEditable && !element.hasAttribute('tabindex'))

export const isReachable = (element: HTMLElement): boolean =>
  isTabStop(element) &&
  !element.matches(':disabled, [inert] *') &&
  element.checkVisibility({ visibilityProperty: true })

export function reachable(within: Element, selector = pressable): HTMLElement[] {
  return [...within.querySelectorAll<HTMLElement>(selector)].filter(isReachable)
}

export const focusedElement = (): HTMLElement | null =>
  document.activeElement === document.body ? null : (document.activeElement as HTMLElement | null)

/** Unseen fields that take what is typed ahead, each with what had the focus before. */
export const standIns = new WeakMap<Element, HTMLElement | null>()
/** Where people are, whatever takes their keys meanwhile. */
export const focusedByUser = (): HTMLElement | null => {
  const present = focusedElement()
  return (present && standIns.get(present)) ?? present
}

/** What `keepFocus` gave the focus to, for want of anything better. */
export const stopgap: { element?: HTMLElement | undefined } = {}

/** Whoever knows where the focus belongs may put it there. */
export const isFocusFree = (): boolean => !focusedElement() || document.activeElement === stopgap.element

/** Phones open their keyboard for a field, which hides half of the dialog: there people choose for themselves. */
export function focusInto(box: HTMLElement, page: Element, isForm: boolean): void {
  if (page.contains(document.activeElement)) return
  const wanted =
    page.querySelector<HTMLElement>('[autofocus]') ??
    (isForm && !device.isPhone ? reachable(page, writable)[0] : undefined)
  const line = wanted instanceof HTMLInputElement && !wanted.autofocus ? wanted : undefined
  const text = line?.value
  if (line) letTypeOver(line)
  ;(wanted ?? box).focus({ preventScroll: true })
  // As Tab does: whoever opens the settings of something to rename it types the new name, and may have begun.
  if (line?.value === text) line?.select()
}

/**
 * Gives it back, unless people have put it elsewhere meanwhile. What had it may be gone, such as a button that was there
 * only until the dialog had an answer: then the dialog around it takes the focus as when it opened.
 */
export function returnFocus(from: Element, to: Element | null | undefined, around?: HTMLElement | null): void {
  const present = focusedElement()
  if (present && !from.contains(present) && !isFocusFree()) return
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
  const way = event.shiftKey ? Node.DOCUMENT_POSITION_PRECEDING : Node.DOCUMENT_POSITION_FOLLOWING
  if (isInside && all.some(each => present.compareDocumentPosition(each) & way)) return
  const next = event.shiftKey ? all.at(-1) : all[0]
  event.preventDefault()
  next?.focus()
}

/**
 * In what drops down arrows lead from row to row, as in a menu, beginning at the present choice. Fields need these keys
 * themselves. Answers whether the key had that meaning.
 */
export function moveAmongRows(box: HTMLElement, { key, shiftKey, ctrlKey, metaKey, altKey }: KeyboardEvent): boolean {
  if (!['ArrowDown', 'ArrowUp', 'Home', 'End'].includes(key) || shiftKey || ctrlKey || metaKey || altKey) return false
  const focused = focusedElement()
  const rowOf = (element: Element | null) => element?.closest('.ui-row') ?? null
  const isOnDialog = !focused || focused.matches('.tavrik-ui-dialog')
  if (!isOnDialog && (!rowOf(focused) || focused.matches(`${writable}, [type=radio]`))) return false
  // What stands at the end of a row is reached by Tab.
  const rows = reachable(box).filter((each, index, all) => rowOf(each) && rowOf(each) !== rowOf(all[index - 1] ?? null))
  const present = rows.findIndex(each => rowOf(each) === rowOf(focused))
  const chosen = rows.find(each => each.ariaCurrent === 'true')
  const beside = {
    ArrowDown: present < 0 ? (chosen ?? rows[0]) : rows[present + 1],
    ArrowUp: present < 0 ? (chosen ?? rows.at(-1)) : rows[present - 1],
    Home: rows[0],
    End: rows.at(-1),
  }[key]
  beside?.focus()
  return rows.length > 0
}

/** A phone's keyboard takes part of the window away. */
export const isKeyboardOpen = (): boolean =>
  (device.isPhone || device.isTablet) && (visualViewport?.height ?? innerHeight) < innerHeight * 0.8
