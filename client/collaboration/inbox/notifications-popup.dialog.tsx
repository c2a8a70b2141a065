/*
 * Draws a dialog with a tab for all notifications and one for the unread, a button that marks them
 * as read, and a way to the settings where the app has such a dialog. The dialog owns the chosen
 * tab and the newest id. The list fills that id through `openInbox`, and the button for all of
 * them reads it back. A press on a row goes up through `onOpen`, which marks that one as read,
 * closes the dialog and then leads on.
 */
import '../notifications/notifications.css'
import { followNow, getLastDay } from '#client/controls'
import { carryOut, component, ObservableValue, peek, text } from '#client/core'
import { Button, DialogContent, DialogHeader, DialogToggle, defineDialog, Empty, Loaded, Tab, Tabs } from '#client/ui'
import type { Notification } from '#contract/notifications'
import { NotificationRow } from '../notifications/notification-row'
import { openInbox } from './open-inbox'

/** The newest notifications, wherever one is: a press leads to what they are about. */
export const NotificationsPopupDialog = defineDialog<object, null>(
  'NotificationsPopupDialog',
  { size: 'medium', isForm: false, maxWidthInDropdownMode: 480 },
  (_, scope, $dialog) => {
    const service = scope.service('NotificationService')
    const tab$ = ObservableValue<'all' | 'unread'>('all')
    const newestId$ = ObservableValue(0)
    // Sends an upper bound instead of a list: with the ids 7, 12 and 9 on show, `newestId$` is 12
    // and only that goes out. While nothing is new, or the list is empty and the id therefore 0,
    // nothing is sent.
    const markAll = () => {
      if (peek(service.newNotificationsCount$) && peek(newestId$))
        carryOut(service.markAsRead({ lastNotificationId: peek(newestId$) }))
    }
    const open = (notification: Notification) => {
      carryOut(service.markAsRead({ notificationId: notification.id }))
      // Runs once the cancelling has resolved, so the dialog is gone before the app moves on.
      // Marking as read is not waited for, so a slow or failed request doesn't hold this up.
      const go = () => service.goToResourceStateForNotification(notification)
      // Rejects too where another screen is opened meanwhile.
      carryOut($dialog.cancel().then(go))
    }
    // Falsy where the app offers no settings dialog in this context; the button is then left out.
    const makeSettings = scope.service('appConfig').getInContext('NotificationSettingsDialog')
    return () => (
      <>
        <DialogHeader title={text('NOTIFICATIONS.POPUP.HEADER')} />
        <DialogContent class="tavrik-notifications-popup">
          <div class="ui-line">
            <Tabs label={text('NOTIFICATIONS.POPUP.HEADER')} value$={tab$}>
              <Tab of="all">{text('NOTIFICATIONS.POPUP.STATE_ALL')}</Tab>
              <Tab of="unread">{text('NOTIFICATIONS.POPUP.STATE_UNREAD')}</Tab>
            </Tabs>
            <span class="ui-push" />
            <Button kind="quiet" icon="checks" label={text('NOTIFICATIONS.MARK_ALL_AS_READ')} onPress={markAll} />
            {makeSettings && (
              <DialogToggle opens={() => makeSettings({})}>
                <Button kind="quiet" icon="settings" label={text('NOTIFICATION_SETTINGS')} />
              </DialogToggle>
            )}
          </div>
          <PopupList
            key={tab$.getValue()}
            isUnread={tab$.getValue() === 'unread'}
            newestId$={newestId$}
            onOpen={open}
          />
        </DialogContent>
      </>
    )
  },
)

interface PopupListProps {
  isUnread: boolean
  newestId$: ObservableValue<number>
  onOpen: (notification: Notification) => void
}

/**
 * The plain prop `isUnread` arrives as the observable `isUnread$`, while `newestId$` and `onOpen`
 * come in as the dialog gave them.
 */
const PopupList = component<PopupListProps>(
  'tavrikNotificationsPopupList',
  ({ isUnread$, newestId$, onOpen }, scope) => {
    // Read once, so the filter is fixed for the life of this list. The dialog passes its tab as
    // `key`, which puts a new list in place of the old one when the tab changes; without it the
    // rows would stay those of the first tab.
    const inbox = openInbox(scope, peek(isUnread$) ? { isRead: false } : {}, newestId$)
    const now$ = followNow(scope)
    const { userSettings$, getTimezone } = scope.service('AuthenticationService')
    return () => (
      <Loaded
        of={inbox}
        empty={
          <Empty
            icon="inbox"
            title={text(
              isUnread$.getValue()
                ? 'NOTIFICATIONS.POPUP.NO_UNREAD_NOTIFICATIONS'
                : 'NOTIFICATIONS.POPUP.NO_NOTIFICATIONS',
            )}
          />
        }
      >
        {notifications => (
          <>
            {notifications.map(notification => (
              <NotificationRow
                key={notification.uuid}
                notification={notification}
                offerBookmark={false}
                when={getLastDay(
                  { date: notification.created_at, hasTime: true },
                  { settings: userSettings$.getValue(), timezone: getTimezone(), now$ },
                )}
                onPress={() => onOpen(notification)}
              />
            ))}
            {inbox.hasOlder$.getValue() && (
              <div class="tavrik-inbox__more">
                <Button
                  kind="quiet"
                  isBusy={inbox.more$.getValue().at === 'loading'}
                  onPress={() => void inbox.loadOlder()}
                >
                  {text('LOAD_MORE')}
                </Button>
              </div>
            )}
          </>
        )}
      </Loaded>
    )
  },
)

/**
 * Merged into the interface of the UI module for the type checker alone; it does nothing at run
 * time.
 */
declare module '#client/ui' {
  interface Dialogs {
    NotificationsPopupDialog: typeof NotificationsPopupDialog
  }
}
