import type { Scope, Stop } from '#client/core'
import { focusedElement } from '../dialog/focus'

/**
 * Toasts come while people are busy elsewhere, maybe in a dialog that keeps Tab to itself. F6 leads to the newest one,
 * then through the others, and back to where they were; and who closes the toast that they are at is back there too.
 */
export function makeWayByKeys(scope: Scope) {
  let origin: HTMLElement | null = null
  const goBack = () => origin?.focus({ preventScroll: true })

  return {
    leadsHere: (stack: HTMLElement): Stop =>
      scope.listen<KeyboardEvent>(window, 'keydown', event => {
        const buttons = [...stack.querySelectorAll('.ui-toast')]
          .reverse()
          .flatMap(toast => [...toast.querySelectorAll('button')])
        if (event.key !== 'F6' || !buttons.length) return
        event.preventDefault()
        const present = focusedElement()
        if (!stack.contains(present)) origin = present
        const next = buttons[buttons.indexOf(present as HTMLButtonElement) + 1]
        if (next) next.focus()
        else goBack()
      }),
    leadsBack: (toast: HTMLElement) => () => {
      if (toast.contains(document.activeElement)) goBack()
    },
  }
}
