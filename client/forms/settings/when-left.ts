import type { Scope } from '#client/core'

const inCapture = { capture: true }

/**
 * For what leaving a field adds to the dialog: that moves its buttons, and a press on one of them would miss it. So it
 * waits until the button is let go, and still comes before the click is heard.
 */
export function whenLeft(scope: Scope, add: () => void): () => void {
  let isPressed = false
  let isWaiting = false
  const letGo = () => {
    isPressed = false
    if (isWaiting) add()
    isWaiting = false
  }
  scope.listen(document, 'pointerdown', () => (isPressed = true), inCapture)
  scope.listen(document, 'click', letGo, inCapture)
  // Not each press ends in a click.
  scope.listen(document, 'pointerup', () => scope.after(0, letGo), inCapture)
  scope.listen(document, 'pointercancel', letGo, inCapture)
  return () => {
    if (isPressed) isWaiting = true
    else add()
  }
}
