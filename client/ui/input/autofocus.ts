import { directive, type Scope, tavrikIsOnMobile } from '#client/core'

interface AutofocusOptions {
  /** Phones and tablets open their keyboard for it, so there it has to be asked for. */
  onMobile?: boolean
  onDesktop?: boolean
  /** In milliseconds: for a field that comes in with an animation. */
  delay?: number
  delayOnMobile?: number
  selectText?: boolean
  /** False: leaves the focus where somebody already types. */
  stealFocus?: boolean
}
/** True is enough for the usual case. */
export type Autofocus = boolean | AutofocusOptions

const writable = 'input, textarea, [contenteditable]'

export const wantsFocus = (wish: Autofocus | undefined): boolean =>
  Boolean(wish) &&
  (tavrikIsOnMobile
    ? wish !== true && Boolean((wish as AutofocusOptions).onMobile)
    : wish === true || (wish as AutofocusOptions).onDesktop !== false)

/** Their text is selected at first: what somebody types takes its place. */
const typedOver = new WeakSet<Element>()
/** Once: whatever stands there afterwards is theirs. */
export const takeTypedOver = (field: Element): boolean => typedOver.delete(field)

const findField = (element: HTMLElement) =>
  element.matches(writable) ? element : element.querySelector<HTMLElement>(writable)
const isFilledIn = (field: Element | null): field is HTMLInputElement | HTMLTextAreaElement =>
  field instanceof HTMLInputElement || field instanceof HTMLTextAreaElement

/** The first tap into a text that is only proposed: with a finger it is tedious to delete. */
function selectWhenTapped(element: HTMLElement): () => void {
  const proposed = findField(element)
  const text = isFilledIn(proposed) ? proposed.value : ''
  const select = () => {
    const field = findField(element)
    if (isFilledIn(field) && field.value === text) field.select()
  }
  element.addEventListener('click', select, { once: true })
  return () => element.removeEventListener('click', select)
}

/** Focuses the element, or the first field in it, when it appears. */
export function autofocused(scope: Scope, wish: Autofocus | undefined) {
  const { delay = 0, delayOnMobile = delay, selectText, stealFocus = true } = typeof wish === 'object' ? wish : {}
  return directive<HTMLElement>(element => {
    if (!wantsFocus(wish)) return selectText && tavrikIsOnMobile ? selectWhenTapped(element) : undefined
    if (selectText) typedOver.add(element)
    // Selected, what somebody has typed meanwhile would go with the next key.
    let isTyped = false
    const noteTyping = () => {
      isTyped = true
    }
    element.addEventListener('input', noteTyping, { once: true })
    let hadFocus = false
    const noteFocus = () => {
      hadFocus = true
    }
    element.addEventListener('focusin', noteFocus, { once: true })
    const focus = () => {
      // Its dialog has focused it before, and somebody in a hurry is further already.
      const present = document.activeElement
      if (hadFocus && present !== document.body && !element.contains(present)) return
      if (!stealFocus && document.activeElement?.matches(writable)) return
      const field = findField(element)
      field?.focus()
      if (selectText && !isTyped && isFilledIn(field)) field.select()
    }
    // Even without a delay: only after this drawing the element stands on the page.
    return scope.after(tavrikIsOnMobile ? delayOnMobile : delay, focus)
  })
}
