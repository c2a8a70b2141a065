import { defineLoaders } from '../interfaces'

export default defineLoaders(collaborators => {
  const { optimisticState, tavrikFetch, command } = collaborators
  return {
    WORKSPACES_WITH_LISTS: {
      async load() {
        await optimisticState.initialLoad
        const held = () => optimisticState.getData().get('WORKSPACES_WITH_LISTS', {})
        if (!held()) await command('syncAllUserResources', undefined)
        return held() ?? []
      },
    },
    LIST: {
      async load({ id }) {
        await optimisticState.initialLoad
        // Lists that are only shared by a link lie in none of the person's workspaces.
        return optimisticState.getData().get('LIST', { id }) ?? tavrikFetch('GET lists/:listAllId', { listAllId: id })
      },
    },
  }
})
