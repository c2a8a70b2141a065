import { carryOut, component, ObservableValue, text } from '#client/core'
import { Button, Notice } from '#client/ui'

/** Says once how a form is made. */
export const Hints = component('tavrikFormHints', (_, scope) => {
  const users = scope.service('AuthenticationService')
  const isShown$ = ObservableValue(!users.isGuest() && users.getUserSettings().inAppOnboardingCompleted === false)
  if (isShown$.getValue()) carryOut(users.updateUserSettings({ inAppOnboardingCompleted: true }))
  return () =>
    isShown$.getValue() && (
      <div class="tavrik-form-board__hints">
        <Notice>
          {text('FORM_VIEW.HINTS')}
          <Button size="s" onPress={() => isShown$.setValue(false)}>
            {text('FORM_VIEW.UNDERSTOOD')}
          </Button>
        </Notice>
      </div>
    )
})
