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
    const { getUserSettings, updateUserSettings, userSettings$ } = scope.service('AuthenticationService')
    const isOn = (way: NotificationUiTypeId) =>
      getUserSettings().notificationSettings?.[peek(trigger$).id]?.[way] === true
    /** All ways are stored as one value: what was chosen just before must not be missing in it. */
    const chosen = new Map<NotificationUiTypeId, boolean>()
    scope.own(
      userSettings$.onChange(() => {
        for (const [way, value] of chosen) if (isOn(way) === value) chosen.delete(way)
      }),
    )
    async function set(way: NotificationUiTypeId, value: boolean): Promise<void> {
      const { id } = peek(trigger$)
      const { notificationSettings } = getUserSettings()
      chosen.set(way, value)
      const ways = { ...notificationSettings?.[id], ...Object.fromEntries(chosen) }
      try {
        await updateUserSettings({ notificationSettings: { ...notificationSettings, [id]: ways } })
      } catch (error) {
        chosen.delete(way)
        throw error
      }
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
