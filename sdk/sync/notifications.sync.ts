import { defineReplicas } from './replicas'

export default defineReplicas({
  person: {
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
