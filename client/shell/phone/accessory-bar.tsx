/** The bar between page and keyboard. A screen fills the portal of this name with keys of its own. */
import './accessory-bar.css'
import { component, device, directive, ObservableValue, peek, TavPortalHost, text } from '#client/core'
import { Button } from '#client/ui'
import type texts from '#localization/en/phone.json'
import { followAccessoryBar } from '../device/keyboard'
import { followNativeDone } from './native-done'

/** In milliseconds. The page must not move between a press on one of its buttons and the click. */
const timeToPress = 250

export const MobileAccessoryBar = component('tavrikMobileAccessoryBar', (_, scope) => {
  // Browsers on iOS have such a bar, and it can't be taken away.
  const isOffered = !device.isIOS || scope.service('DeviceShell') !== undefined
  if (!isOffered) followNativeDone(scope)
  const { focusedElement$ } = scope.service('TavrikGlobalEventService')
  const isWanted$ = followAccessoryBar(scope, focusedElement$)
  const isVisible$ = ObservableValue.withOptions(false, { distinctUntilChanged: true })
  scope.own(
    isWanted$.stream(isWanted => {
      if (isWanted) isVisible$.setValue(isOffered)
      else scope.after(timeToPress, () => peek(isWanted$) || isVisible$.setValue(false))
    }),
  )
  // Screens and dialogs end above it, and the footer gives way.
  const { classList } = document.body
  scope.own(isVisible$.stream(isVisible => void classList.toggle('tavrik-has-keyboard-bar', isVisible)))
  // Not every browser says that a field went with the focus in it, as the one for the password does after signing in.
  const watch = new MutationObserver(() => {
    if (peek(focusedElement$)?.isConnected === false) document.dispatchEvent(new FocusEvent('focusout'))
  })
  scope.own(
    isVisible$.stream(isVisible => {
      watch.disconnect()
      if (isVisible) watch.observe(document.body, { childList: true, subtree: true })
    }),
  )
  scope.own(() => watch.disconnect())
  // The field keeps the focus, and the keyboard stays, until somebody is done.
  const keepsFocus = directive((bar: HTMLElement) => scope.listen(bar, 'mousedown', event => event.preventDefault()))
  function finish(): void {
    const field = document.activeElement
    if (!(field instanceof HTMLElement)) return
    // A line that adds something keeps its text when it is merely left. Whoever is done wants it added.
    field.dispatchEvent(new Event('tavrik-typing-done', { bubbles: true }))
    field.blur()
  }
  return () =>
    isVisible$.getValue() && (
      <div class="tavrik-mobile-accessory-bar" keep-dialogs-open-on-click="" ref={keepsFocus}>
        <TavPortalHost name="tavrik-mobile-accessory-bar">
          {() => (
            <Button kind="quiet" class="tavrik-mobile-accessory-bar__done-button" onPress={finish}>
              {text('BUTTONS.DONE')}
            </Button>
          )}
        </TavPortalHost>
      </div>
    )
})

declare module '#client/core' {
  interface Texts extends PhoneTexts {}
}
type PhoneTexts = typeof texts
