import { defineLoaders } from '../interfaces'

export default defineLoaders(({ inMemoryDb, tavrikFetch, command }) => ({
  AUTOMATIONS: {
    async load() {
      await inMemoryDb.initialLoad
      const data = inMemoryDb.getData()
      return (
        data.get('AUTOMATIONS', {}) ??
        (data.get('CURRENT_USER', {}) ? (await command('syncAutomations', undefined)).automations : [])
      )
    },
    loadActivities: (_, params) => tavrikFetch('GET organizations/:organizationId/automations/activities', params),
  },
  AUTOMATION: {
    async load({ organizationId, uuid }) {
      await inMemoryDb.initialLoad
      const held = inMemoryDb.getData().get('AUTOMATION', { organizationId, uuid })
      return (
        held ??
        (
          await tavrikFetch('GET organizations/:organizationId/automations/:automationUUID', {
            organizationId,
            automationUUID: uuid,
          })
        ).automation
      )
    },
    loadActivities: ({ organizationId, uuid }, page) =>
      tavrikFetch('GET organizations/:organizationId/automations/:automationUUID/activities', {
        organizationId,
        automationUUID: uuid,
        ...page,
      }),
  },
}))
