/** Apart from all else that is done with a caret: every page needs this one at its start. */
import { EventKeyCodes } from '../events/input-events'

/** The unseen one that takes what is typed ahead is none: the field that comes may have the focus. */
export const isSomeKindOfInput = (element: Element): boolean =>
  element.matches('input, textarea:not([aria-hidden]), [contenteditable]')

/** It takes letters, unlike boxes and buttons. */
export const isTextField = (target: EventTarget | null): target is HTMLElement =>
  target instanceof HTMLElement &&
  (target.isContentEditable ||
    target.matches('textarea, input:not([type=checkbox], [type=radio], [type=button], [type=submit], [type=range])'))

/**
 * Whether keys pressed here belong to a text. A field can wait for its first key, as over the selected cell of a table:
 * until then nobody types in it.
 */
export const isTypingIn = (target: EventTarget | null): boolean =>
  (isTextField(target) || target instanceof HTMLSelectElement) && !target.hasAttribute('data-takes-no-text')

/** As if it had been typed: people can undo it, and the field tells of its new value. */
export const insertTextAtCaretPosition = (text: string): boolean => document.execCommand('insertText', false, text)

/** Fields and dialogs tell these by their numbers. */
const keyCodes: Readonly<Record<string, number>> = {
  Enter: EventKeyCodes.Enter,
  Escape: EventKeyCodes.ESC,
  Tab: EventKeyCodes.Tabulator,
}

/** As if it were pressed now. Answers whether it was free: then the browser would have written or moved by it. */
export const pressKey = (target: EventTarget, key: string, shiftKey = false): boolean =>
  target.dispatchEvent(
    new KeyboardEvent('keydown', { key, keyCode: keyCodes[key], shiftKey, bubbles: true, cancelable: true }),
  )
