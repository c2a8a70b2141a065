import { dropUnseenNotifications } from '../activities/notifications'
import { defineReplicas } from './replicas'

export default defineReplicas({
  person: {
    /** With another role or restriction somebody may see fewer of them. */
    seenNotifications: { times: ['accesses'], update: dropUnseenNotifications },
    notifications: {
      times: ['notifications'],
      async update({ command, emitEvent }) {
        await command('syncMinimalNewNotifications', undefined)
        emitEvent({
          name: 'resourceChanged',
          resource: 'NOTIFICATIONS',
          identifiers: {},
          changes: { reloadNeeded: true },
        })
      },
    },
  },
})
