/**
 * What the server pushes to one person: notifications are kept, reminders and what they follow only passed on to the
 * pages.
 */
import type { Notification } from '#contract/notifications'
import type { AppType } from '#shared/apps/apps'
import { renewInbox, takeNotifications, trimNotifications } from '../activities/notifications'
import { emitReminderEvent } from '../activities/reminders'
import { defineSocketHandlers } from '../interfaces'
import { inBackground } from './in-background'

export default defineSocketHandlers(({ inMemoryDb, settings, command, emitEvent, tavrikFetch }) => {
  inBackground(() => inMemoryDb.update(trimNotifications))

  async function take(pushed: Notification[], areNew: boolean): Promise<void> {
    const notifications = pushed.filter(({ appType, appTypes = [appType] }) =>
      appTypes.includes(settings.appType as AppType),
    )
    if (!notifications.length) return
    await inMemoryDb.update(step => takeNotifications(step, notifications))
    if (areNew) emitEvent({ name: 'legacyEvent', args: ['tavrik-received-new-notifications', notifications] })
  }

  let wasOnline = false

  return {
    online() {
      // Of what the server said of reminders while the connection was gone, the pages have heard nothing.
      if (wasOnline) emitReminderEvent({ emitEvent }, undefined, null)
      wasOnline = true
    },
    'socket::push::notifications'({ data, action }) {
      if (!data) inBackground(() => renewInbox({ inMemoryDb, command, emitEvent, tavrikFetch }))
      else if (action === 'create' || action === 'update') inBackground(() => take(data, action === 'create'))
    },
    'socket::push::reminders': ({ data, action }) => emitReminderEvent({ emitEvent }, action, data),
    'socket::push::remindertemplates': message =>
      emitEvent({ name: 'legacyEvent', args: ['socket::push::remindertemplates', message] }),
    'socket::push::subscriptions': message =>
      emitEvent({ name: 'legacyEvent', args: ['socket::push::subscriptions', message] }),
  }
})
