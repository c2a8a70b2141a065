/** One entry: from the device where its list is kept there, else from the server. Each stands in for the other. */
import { TavrikError } from '#shared/errors/errors'
import { type Collaborators, defineLoaders, type LoadersByResource } from '../interfaces'
import { watchReadScope } from '../sync/subjects'

type Dependencies = Pick<Collaborators, 'inMemoryDb' | 'optimisticState' | 'merge' | 'tavrikFetch'>

export const makeEntryLoader = ({ inMemoryDb, optimisticState, merge, tavrikFetch }: Dependencies) =>
  ({
    async load(identifiers, { loadFromCache = false } = {}) {
      const { listId, uuid } = identifiers
      await optimisticState.initialLoad
      await inMemoryDb.ensureListStateIsLoaded({ listId })
      const held = () => optimisticState.getData().get('LIST_ENTRY', identifiers)
      const present = held()
      if (present && (loadFromCache || inMemoryDb.isListAvailableOffline({ listId }))) return present
      const hasLeft = watchReadScope(inMemoryDb)
      try {
        const entry = await tavrikFetch('GET lists/:listAllId/entries/:entryAllId', {
          listAllId: listId,
          entryAllId: uuid,
        })
        if (!hasLeft(listId)) await merge.onListEntriesArrived({ listId, listEntries: [entry] })
        return held() ?? entry
      } catch (error) {
        // The server doesn't know it, or shows it no more: then it is gone, unless it was made here and not sent yet.
        const isGone =
          error instanceof TavrikError &&
          ['NOT_FOUND', 'FORBIDDEN'].includes(error.key) &&
          !optimisticState.isActionQueuedFor({ resource: 'LIST_ENTRY', identifiers })
        const entry = isGone ? undefined : held()
        if (entry) return entry
        throw error
      }
    },
  }) satisfies LoadersByResource['LIST_ENTRY']

export default defineLoaders(collaborators => ({ LIST_ENTRY: makeEntryLoader(collaborators) }))
