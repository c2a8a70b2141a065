import { sortBy } from 'es-toolkit'
import { defineLoaders } from '../interfaces'
import { takeSome } from '../storage/take-views'
import { makeLoadAll } from './views.sources'

export default defineLoaders(collaborators => {
  const { inMemoryDb, optimisticState, tavrikFetch } = collaborators
  const loadAll = makeLoadAll(collaborators)
  return {
    LIST_FILTERS: {
      async load({ listId }) {
        const filters = await loadAll('LIST_FILTERS', { listId }, () =>
          tavrikFetch('GET users/me/lists/:listAllId/filters', { listAllId: listId }),
        )
        return sortBy(filters, ['name', 'id'])
      },
    },
    LIST_FILTER: {
      async load({ listId, uuid }) {
        await optimisticState.initialLoad
        await inMemoryDb.ensureListStateIsLoaded({ listId })
        const held = () => optimisticState.getData().get('LIST_FILTER', { listId, uuid })
        const present = inMemoryDb.isListAvailableOffline({ listId }) && held()
        if (present) return present
        const filter = await tavrikFetch('GET lists/:listAllId/filters/:filterAllId', {
          listAllId: listId,
          filterAllId: uuid,
        })
        await inMemoryDb.update(step => takeSome(step, 'LIST_FILTERS', { listId }, [filter]))
        return held() ?? filter
      },
    },
  }
})
