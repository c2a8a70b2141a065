import { component, text } from '#client/core'
import { Button, Count, DialogToggle } from '#client/ui'

/** What happened anywhere, from the navigation. */
export const ActivitiesButton = component('tavrikActivitiesButton', (_, scope) => {
  const dialogs = scope.service('TavrikUiDialogService')
  const { isRegistered$ } = scope.service('AuthenticationService')
  return () =>
    isRegistered$.getValue() && (
      <DialogToggle opens={() => dialogs.createDialog('UserActivitiesDialog')}>
        <Button kind="quiet" icon="activity" label={text('ACTIVITIES.ACTIVITIES')} />
      </DialogToggle>
    )
})

/** Where the navigation is a narrow strip, and its inbox out of sight. */
export const NotificationsButton = component('tavrikNotificationsButton', (_, scope) => {
  const dialogs = scope.service('TavrikUiDialogService')
  const { newNotificationsCount$ } = scope.service('NotificationService')
  const { isRegistered$ } = scope.service('AuthenticationService')
  return () => {
    if (!isRegistered$.getValue()) return null
    const count = newNotificationsCount$.getValue()
    return (
      <DialogToggle opens={() => dialogs.createDialog('NotificationsPopupDialog', {}, { mode: 'dropdown' })}>
        <Button class="tavrik-notifications-button" kind="quiet" icon="inbox" aria-label={text('ROUTES.INBOX')}>
          {count > 0 && <Count isNew value={count} />}
        </Button>
      </DialogToggle>
    )
  }
})
