import { defineLoaders } from '../interfaces'

export default defineLoaders(({ optimisticState, tavrikFetch, command }) => ({
  ORGANIZATIONS_CONTAINER: {
    async load() {
      await optimisticState.initialLoad
      return optimisticState.getData().get('ORGANIZATIONS_CONTAINER', {}) ?? command('syncOrganizations', undefined)
    },
  },
  ORGANIZATION: {
    loadResources: ({ id }) => tavrikFetch('GET organizations/:organizationId/resources', { organizationId: id }),
    loadDetails: ({ id }) => tavrikFetch('GET organizations/:organizationId/details', { organizationId: id }),
  },
}))
