/*
 * Syncs the minimal new notifications first and only then tells pages to reload, so they find the
 * store up to date.
 */
import { defineKinds } from './kinds'

export default defineKinds({
  person: {
    notifications: {
      times: ['notifications'],
      async update({ command, emitEvent }) {
        await command('syncMinimalNewNotifications', undefined)
        emitEvent({ name: 'resourceChanged', resource: 'NOTIFICATIONS', identifiers: {}, changes: { reloadNeeded: true } })
      },
    },
  },
})
