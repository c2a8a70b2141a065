import { defineElements } from '#client/shell'

const inboxElements = defineElements({
  'tavrik-notification-inbox': () => import('./notification-inbox').then(file => file.NotificationInbox),
})
export default inboxElements

declare module '#client/shell' {
  interface Elements extends InboxElements {}
}
type InboxElements = typeof inboxElements
