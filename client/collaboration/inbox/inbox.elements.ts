import { defineElements } from '#client/shell'

const inboxElements = defineElements({
  'tavrik-activities-button': () => import('./navigation-buttons').then(file => file.ActivitiesButton),
  'tavrik-notifications-button': () => import('./navigation-buttons').then(file => file.NotificationsButton),
  'tavrik-notification-inbox': () => import('./screens').then(file => file.screens.NotificationInbox()),
})
export default inboxElements

declare module '#client/shell' {
  interface Elements extends InboxElements {}
}
type InboxElements = typeof inboxElements
