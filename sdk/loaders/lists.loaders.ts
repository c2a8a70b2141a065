import { TavrikError } from '#shared/errors'
import { defineLoaders } from '../interfaces'

export default defineLoaders(({ inMemoryDb, optimisticState, merge, tavrikFetch }) => ({
  WORKSPACES_WITH_LISTS: {
    async load() {
      await optimisticState.initialLoad
      if (!optimisticState.getData().get('WORKSPACES_WITH_LISTS', {})) {
        await merge.onWorkspacesWithListsArrived({ workspacesWithLists: await tavrikFetch('GET users/me/workspacesWithLists') })
      }
      return optimisticState.getData().get('WORKSPACES_WITH_LISTS', {}) ?? []
    },
  },
  LIST: {
    async load({ id }) {
      await optimisticState.initialLoad
      // Lists that are only shared by a link lie in none of the person's workspaces.
      return optimisticState.getData().get('LIST', { id }) ?? tavrikFetch('GET lists/:listAllId', { listAllId: id })
    },
  },
  LIST_ELEMENTS: {
    async load({ listId }) {
      await optimisticState.initialLoad
      await inMemoryDb.ensureListStateIsLoaded({ listId })
      const held = () => optimisticState.getData().get('LIST_ELEMENTS', { listId })
      if (!inMemoryDb.isListAvailableOffline({ listId })) {
        const listElements = await tavrikFetch('GET lists/:listAllId/elements', { listAllId: listId }).catch(error => {
          if (!held()) throw error
        })
        if (listElements) await merge.onListElementsArrived({ listId, listElements })
      }
      return Object.values(held() ?? {}).sort((a, b) => (a.sortOrder ?? 0) - (b.sortOrder ?? 0))
    },
    loadDeprecated: ({ listId }) => tavrikFetch('GET lists/:listAllId/deprecated-elements', { listAllId: listId }),
  },
  LIST_ELEMENT: {
    async load({ listId, uuid }) {
      await inMemoryDb.ensureListStateIsLoaded({ listId })
      const held = () => optimisticState.getData().get('LIST_ELEMENT', { listId, uuid })
      if (!held()) await merge.onListElementsArrived({ listId, listElements: await tavrikFetch('GET lists/:listAllId/elements', { listAllId: listId }) })
      const element = held()
      if (!element) throw new TavrikError('NOT_FOUND')
      return element
    },
  },
}))
