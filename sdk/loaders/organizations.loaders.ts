import { defineLoaders } from '../interfaces'
import { awaitFirstCopy } from './first-copy'

export default defineLoaders(({ optimisticState, tavrikFetch, command }) => ({
  ORGANIZATIONS_CONTAINER: {
    async load() {
      await optimisticState.initialLoad
      const held = () => optimisticState.getData().get('ORGANIZATIONS_CONTAINER', {})
      if (optimisticState.getData().get('CURRENT_USER', {}))
        await awaitFirstCopy({ optimisticState, command }, () => held() !== undefined)
      return held() ?? command('syncOrganizations', undefined)
    },
  },
  ORGANIZATION: {
    loadResources: ({ id }) => tavrikFetch('GET organizations/:organizationId/resources', { organizationId: id }),
    loadDetails: ({ id }) => tavrikFetch('GET organizations/:organizationId/details', { organizationId: id }),
  },
}))
