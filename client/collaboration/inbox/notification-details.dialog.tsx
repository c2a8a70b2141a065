import '../notifications/notifications.css'
import { peek, text } from '#client/core'
import { Button, DialogContent, DialogHeader, defineDialog } from '#client/ui'
import type { Notification } from '#contract/notifications'
import { NotificationRow } from '../notifications/notification-row'

/** A notification about a place that has no details to show beside the inbox: it says what happened, and leads there. */
export const NotificationDetailsDialog = defineDialog<{ notification: Notification }, null>(
  'NotificationDetailsDialog',
  { size: 'small', isForm: false },
  ({ notification$ }, scope) => {
    const open = () => void scope.service('NotificationService').goToResourceStateForNotification(peek(notification$))
    return () => {
      const notification = notification$.getValue()
      const isSomewhere = Boolean(notification.listShortId || notification.workspaceShortId)
      return (
        <>
          <DialogHeader title={text('NOTIFICATIONS.POPUP.HEADER')} />
          <DialogContent class="tavrik-notification-details">
            <NotificationRow
              notification={notification}
              when={scope.service('FormatService').dateLocaleHumanized(notification.created_at)}
              onPress={open}
            />
            {isSomewhere && (
              <Button kind="primary" onPress={open}>
                {text('NOTIFICATIONS.OPEN')}
              </Button>
            )}
          </DialogContent>
        </>
      )
    }
  },
)

declare module '#client/ui' {
  interface Dialogs {
    NotificationDetailsDialog: typeof NotificationDetailsDialog
  }
}
