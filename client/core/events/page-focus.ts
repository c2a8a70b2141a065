/** Which element has the focus, whether the page has it, and whether anybody can see the page. */
import { type Observable, ObservableValue } from '../reactive/observable'
import type { Scope } from '../reactive/scope'

/**
 * In the phone app the window keeps its focus while the app lies in the background, so there the app's own state
 * decides.
 */
export function makePageFocus(scope: Scope, appIsPaused$: Observable<boolean> | undefined) {
  const focusedElement$ = ObservableValue<Element | null>(null)
  const noteFocus = () => {
    const focused = document.activeElement === document.body ? null : document.activeElement
    // The same element set again would count as a change.
    if (focused !== focusedElement$.getValue()) focusedElement$.setValue(focused)
  }
  for (const type of ['focusin', 'focusout', 'click']) scope.listen(document, type, noteFocus, { capture: true })

  const hasFocus$ = ObservableValue(document.hasFocus())
  scope.listen(window, 'focus', () => hasFocus$.setValue(true))
  scope.listen(window, 'blur', () => hasFocus$.setValue(false))

  const isVisible$ = ObservableValue(!document.hidden)
  scope.listen(document, 'visibilitychange', () => isVisible$.setValue(!document.hidden))

  const appIsActive$ = appIsPaused$ && scope.ComputedObservableValue([appIsPaused$], isPaused => !isPaused)
  return {
    focusedElement$: focusedElement$.readOnly(),
    documentHasFocus$: appIsActive$ ?? hasFocus$.readOnly(),
    documentIsVisible$: appIsActive$ ?? isVisible$.readOnly(),
  }
}
