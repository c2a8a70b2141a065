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
export const letTypeOver = (field: Element): unknown => typedOver.add(field)
/** Once: whatever stands there afterwards is theirs. */
export const takeTypedOver = (field: Element): boolean => typedOver.delete(field)

/** The field in which an input method is writing. */
let composed: EventTarget | null = null
const followComposition = ({ type, target }: Event) => {
  // Keyboards on a screen compose every word, and end it only when its field is left.
  const isFollowed = !tavrikIsOnMobile || (target as Element).ariaHidden === 'true'
  composed = type === 'compositionstart' && isFollowed ? target : null
}
for (const type of ['compositionstart', 'compositionend'])
  globalThis.addEventListener?.(type, followComposition, { capture: true })

/** Whoever moves the focus away from under an input method, or takes its text, cuts its word off. */
export function whenComposed(run: () => void): void {
  // Not every browser has written the word when that ends.
  if (composed && composed === document.activeElement) requestAnimationFrame(() => whenComposed(run))
  else run()
}

const findField = (element: HTMLElement) =>
  element.matches(writable) ? element : element.querySelector<HTMLElement>(writable)
const isFilledIn = (field: Element | null): field is HTMLInputElement | HTMLTextAreaElement =>
  field instanceof HTMLInputElement || field instanceof HTMLTextAreaElement

/** Nobody proposes a whole sentence, such as a question of a form: whoever presses there mends a word of it. */
const maxProposedWords = 3
const isSentence = (text: string) => text.trim().split(/\s+/).length > maxProposedWords

/**
 * Whoever comes to a text that is only proposed means to type over it: a press selects it all until somebody has typed
 * there. Where the field has the focus already, a press places the cursor.
 */
function selectWhenEntered(scope: Scope, element: HTMLElement): () => void {
  const life = new AbortController()
  const { signal } = life
  const select = () => {
    const field = findField(element)
    if (!isFilledIn(field) || document.activeElement !== field || isSentence(field.value)) return
    // Else a part was selected by a drag.
    if (field.selectionStart === field.selectionEnd) field.select()
  }
  const waitForClick = () => {
    if (element.contains(document.activeElement)) return
    const selectBeforeTyping = () => {
      // On a busy computer the first key comes before the timer: selected after it, its letter would go with the next.
      const typing = new AbortController()
      const selectOnce = () => {
        if (typing.signal.aborted) return
        typing.abort()
        select()
      }
      element.addEventListener('keydown', selectOnce, { signal: typing.signal })
      // Browsers place the cursor after the click.
      scope.after(0, selectOnce)
    }
    // On phones the field has moved by then, to make room for the keyboard.
    window.addEventListener('click', selectBeforeTyping, { signal, capture: true, once: true })
  }
  element.addEventListener('pointerdown', waitForClick, { signal })
  element.addEventListener('input', () => life.abort(), { signal })
  return () => life.abort()
}

/** Focuses the element, or the first field in it, when it appears. */
export function autofocused(scope: Scope, wish: Autofocus | undefined) {
  const { delay = 0, delayOnMobile = delay, selectText, stealFocus = true } = typeof wish === 'object' ? wish : {}
  return directive<HTMLElement>(element => {
    const stopSelecting = selectText ? selectWhenEntered(scope, element) : undefined
    if (!wantsFocus(wish)) return stopSelecting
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
      // Its dialog may focus it, and the first key come before the timer.
      const field = findField(element)
      if (selectText && !isTyped && isFilledIn(field)) field.select()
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
    const stopWaiting = scope.after(tavrikIsOnMobile ? delayOnMobile : delay, () => whenComposed(focus))
    return () => {
      stopSelecting?.()
      stopWaiting()
    }
  })
}
