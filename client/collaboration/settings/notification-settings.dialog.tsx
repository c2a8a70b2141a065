import { component, ignoreCancel, joinNames, ObservableValue, text } from '#client/core'
import {
  Button,
  DialogContent,
  DialogHeader,
  DialogToggle,
  defineDialog,
  ListRow,
  ListSection,
  SwitchRow,
} from '#client/ui'
import { notificationTriggers, notificationUiTypes } from '#shared/constants/data-model/notifications'
import { getUserSettingsForAppWithDefaults } from '#shared/settings/settings'
import type { NotificationTrigger } from './notification-trigger-details.dialog'

const { GENERAL, ACTIVITIES, COMMENTS, REMINDERS, MENTIONS } = notificationTriggers

/** By which ways the user hears of each kind of news. */
export const NotificationSettingsDialog = defineDialog<object, null>(
  'NotificationSettingsDialog',
  { size: 'small', isForm: false },
  (_, scope, $dialog) => {
    const authentication = scope.service('AuthenticationService')
    const { get } = scope.service('appConfig')
    const { appType } = scope.service('globals')
    const dialogs = scope.service('TavrikUiDialogService')
    const canFollow =
      get('supportsListSubscriptions') ||
      get('supportsListEntrySubscriptions') ||
      get('supportsListFilterSubscriptions')
    const settings = () => authentication.getUserSettings()

    function restore(): void {
      const defaults = getUserSettingsForAppWithDefaults({ appType, userSettings: {} })
      const { notificationSettings, createEntrySubscriptionWhenAssigned } = defaults
      void authentication.updateUserSettings({ notificationSettings, createEntrySubscriptionWhenAssigned })
    }
    function waysOf({ id }: NotificationTrigger): string {
      const ways = settings().notificationSettings?.[id]
      const chosen = Object.values(notificationUiTypes).filter(way => ways?.[way.id] === true)
      return joinNames(chosen.map(way => text(way.translateId)))
    }
    const rows = (triggers: readonly NotificationTrigger[]) =>
      triggers.map(trigger => (
        <DialogToggle
          key={trigger.id}
          opens={() =>
            dialogs.createDialog(
              'NotificationTriggerDetailsDialog',
              { trigger },
              { containerKey: $dialog.containerKey },
            )
          }
        >
          <ListRow tag="button" title={text(trigger.translateId)} subTitle={waysOf(trigger)} opens="page" />
        </DialogToggle>
      ))

    return () => (
      <>
        <DialogHeader title={text('NOTIFICATION_SETTINGS')} />
        <DialogContent>
          {appType === 'base' ? (
            <>
              <ListSection>{rows([GENERAL, REMINDERS, MENTIONS])}</ListSection>
              <ListSection header={text('SUBSCRIPTIONS')}>{rows([ACTIVITIES, COMMENTS])}</ListSection>
            </>
          ) : (
            <ListSection>{rows([GENERAL, REMINDERS, MENTIONS, ACTIVITIES, COMMENTS])}</ListSection>
          )}
          <ListSection>
            <SwitchRow
              title={text('NOTIFICATIONS.SETTINGS.FOLLOW_WHEN_ASSIGNED')}
              value={settings().createEntrySubscriptionWhenAssigned}
              onChange={isOn =>
                authentication.updateUserSettings({ createEntrySubscriptionWhenAssigned: isOn }).then(() => {})
              }
            />
            {canFollow && (
              <DialogToggle
                opens={() =>
                  dialogs.createDialog('ManageSubscriptionsDialog', {}, { containerKey: $dialog.containerKey })
                }
              >
                <ListRow tag="button" title={text('MANAGE_SUBSCRIPTIONS')} opens="page" />
              </DialogToggle>
            )}
          </ListSection>
          <DesktopNotices />
          <PushNotificationSettingsSection />
          {Object.values(settings().notificationSettings).some(({ email }) => email) && (
            <Button
              kind="quiet"
              onPress={() =>
                void dialogs.createDialog('DisableEmailNotificationsDialog', {}).open().catch(ignoreCancel)
              }
            >
              {text('DISABLE_NOTIFICATIONS_EMAIL.YES')}
            </Button>
          )}
          <Button kind="quiet" onPress={restore}>
            {text('NOTIFICATIONS.SETTINGS.RESTORE_DEFAULTS')}
          </Button>
        </DialogContent>
      </>
    )
  },
)

/** Browsers ask for their permission only where somebody has pressed something. */
const DesktopNotices = component('tavrikDesktopNotices', () => {
  const Notice = typeof window.Notification === 'function' ? window.Notification : undefined
  const permission$ = ObservableValue(Notice?.permission ?? 'granted')
  const ask = () => void Notice?.requestPermission().then(answer => permission$.setValue(answer))
  return () => {
    const permission = permission$.getValue()
    if (permission === 'granted') return null
    if (permission === 'denied') return <ListSection footer={text('NOTIFICATIONS.SETTINGS.DESKTOP_REFUSED')} />
    return (
      <ListSection>
        <ListRow kind="action" title={text('NOTIFICATIONS.SETTINGS.ALLOW_DESKTOP')} onPress={ask} />
      </ListSection>
    )
  }
})

/** Whether the phone lets the app show notices. */
const PushNotificationSettingsSection = component('tavrikPushNotificationSettingsSection', (_, scope) => {
  const push = scope.service('DeviceShell')?.push
  const isEnabled$ = ObservableValue(true)
  push?.isEnabled().then(
    isEnabled => isEnabled$.setValue(isEnabled),
    () => isEnabled$.setValue(false),
  )
  return () => push && !isEnabled$.getValue() && <ListSection footer={text('NOTIFICATIONS.SETTINGS.PHONE_REFUSED')} />
})

declare module '#client/ui' {
  interface Dialogs {
    NotificationSettingsDialog: typeof NotificationSettingsDialog
  }
}
