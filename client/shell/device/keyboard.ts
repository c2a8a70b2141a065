/** Whether a keyboard lies over the page, and whether the bar above it is wanted. */
import { isSomeKindOfInput, type Observable, ObservableValue, type Scope, tavrikIsOnMobile } from '#client/core'
import { tavrikIsInsideAnIframe } from '../platform/constants'
import type { DeviceKeyboard } from './device-shell'

/** These have a picker of their own, or nothing to type. */
const pickers = 'date time checkbox radio range color file button submit reset image'
  .split(' ')
  .map(type => `input[type=${type}]`)
  .join()
const withoutKeyboard = `${pickers}, [readonly], [inputmode=none]`

export const usuallyOpensKeyboard = (element: Element | null): boolean =>
  element !== null && isSomeKindOfInput(element) && !element.matches(withoutKeyboard)

/** Whoever has keys of their own there sets `tavrik-mobile-accessory-bar="false"` around the field. */
export function followAccessoryBar(scope: Scope, focusedElement$: Observable<Element | null>): Observable<boolean> {
  if (!tavrikIsOnMobile || tavrikIsInsideAnIframe) return ObservableValue(false).readOnly()
  return scope.DistinctObservableValue(() => {
    const focused = focusedElement$.getValue()
    return usuallyOpensKeyboard(focused) && !focused?.closest('[tavrik-mobile-accessory-bar="false"]')
  })
}

/** Only the app is told of the keyboard itself. */
export function followKeyboard(
  scope: Scope,
  focusedElement$: Observable<Element | null>,
  keyboard: DeviceKeyboard | undefined,
): Observable<boolean> {
  if (!tavrikIsOnMobile) return ObservableValue(false).readOnly()
  if (!keyboard) return scope.ComputedObservableValue(() => usuallyOpensKeyboard(focusedElement$.getValue()))
  const isOpen$ = ObservableValue(false)
  scope.own(keyboard.onBeforeShow(() => isOpen$.setValue(true)))
  scope.own(keyboard.onAfterHide(() => isOpen$.setValue(false)))
  return isOpen$.readOnly()
}
