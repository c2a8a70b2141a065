import { peek, text } from '#client/core'
import { DialogContent, DialogHeader, defineDialog, ListSection, SwitchRow } from '#client/ui'
import {
  type NotificationUiTypeId,
  type notificationTriggers,
  notificationUiTypes,
} from '#shared/constants/data-model/notifications'

export type NotificationTrigger = (typeof notificationTriggers)[keyof typeof notificationTriggers]

/** The ways by which one kind of news reaches the user. */
export const NotificationTriggerDetailsDialog = defineDialog<{ trigger: NotificationTrigger }, null>(
  'NotificationTriggerDetailsDialog',
  { size: 'small', isForm: false },
  ({ trigger$ }, scope) => {
    const { getUserSettings, updateUserSettings } = scope.service('AuthenticationService')
    const isOn = (way: NotificationUiTypeId) =>
      getUserSettings().notificationSettings?.[peek(trigger$).id]?.[way] === true
    async function set(way: NotificationUiTypeId, value: boolean): Promise<void> {
      const { id } = peek(trigger$)
      const { notificationSettings } = getUserSettings()
      await updateUserSettings({
        notificationSettings: { ...notificationSettings, [id]: { ...notificationSettings?.[id], [way]: value } },
      })
    }
    return () => (
      <>
        <DialogHeader title={text(trigger$.getValue().translateId)} />
        <DialogContent>
          <ListSection>
            {Object.values(notificationUiTypes).map(({ id, translateId, descriptionTranslateId }) => (
              <SwitchRow
                key={id}
                title={text(translateId)}
                subTitle={text(descriptionTranslateId)}
                value={isOn(id)}
                onChange={value => set(id, value)}
              />
            ))}
          </ListSection>
        </DialogContent>
      </>
    )
  },
)

declare module '#client/ui' {
  interface Dialogs {
    NotificationTriggerDetailsDialog: typeof NotificationTriggerDetailsDialog
  }
}
