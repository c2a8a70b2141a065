import type { Scope } from '#client/core'

/** In milliseconds. By then a page that was left for another app knows that it is hidden. */
const timeToHide = 300

/** They end the typing themselves, or lead elsewhere. */
const leavingKeys = ['Enter', 'Tab', 'Escape']

/**
 * Browsers on iOS have a bar of their own above the keyboard, and nobody tells the page of its “Done”: the field only
 * loses the focus, and the last that happened before was a key. After a touch somebody merely goes elsewhere.
 */
export function followNativeDone(scope: Scope): void {
  let isTyping = false
  const noteTouch = () => {
    isTyping = false
  }
  scope.listen(document, 'touchstart', noteTouch, { capture: true, passive: true })
  scope.listen(document, 'mousedown', noteTouch, { capture: true })
  scope.listen<KeyboardEvent>(
    document,
    'keydown',
    ({ key }) => {
      isTyping = !leavingKeys.includes(key)
    },
    { capture: true },
  )
  scope.listen<FocusEvent>(document, 'focusout', ({ target, relatedTarget }) => {
    if (!isTyping || relatedTarget) return
    isTyping = false
    scope.after(timeToHide, () => {
      if (document.visibilityState === 'visible' && document.activeElement !== target)
        target?.dispatchEvent(new Event('tavrik-typing-done', { bubbles: true }))
    })
  })
}
