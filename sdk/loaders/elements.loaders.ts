import { isEqual, keyBy } from 'es-toolkit'
import type { ListElement } from '#contract/lists'
import { TavrikError } from '#shared/errors/errors'
import { type Collaborators, defineLoaders } from '../interfaces'
import { takeElements } from '../storage/merge'
import { showAtOnce } from '../storage/show-at-once'
import { makeAskForFields } from './ask-for-fields'
import { makeLostLoads, type NoteFailure } from './lost-loads'

/**
 * The live fields of a list, in their order: from the device where the list is kept there, else from the server. Each
 * stands in for the other.
 */
export const makeElementsLoader = (collaborators: Collaborators) => {
  const { inMemoryDb, optimisticState, tavrikFetch } = collaborators
  const { ask, prepare } = makeAskForFields({ tavrikFetch })
  const { followLosses } = makeLostLoads(collaborators)
  async function load({ listId }: { listId: number }, noteFailure: NoteFailure): Promise<ListElement[]> {
    await prepare(async () => {
      await optimisticState.initialLoad
      await inMemoryDb.ensureListStateIsLoaded({ listId })
    })
    const held = () => {
      const elements = optimisticState.getData().get('LIST_ELEMENTS', { listId })
      return (
        elements &&
        Object.values(elements)
          .filter(({ deprecated_at }) => !deprecated_at)
          .sort((a, b) => (a.sortOrder ?? 0) - (b.sortOrder ?? 0))
      )
    }
    const present = held()
    if (present && inMemoryDb.isListAvailableOffline({ listId })) return present
    const confirmed = () => inMemoryDb.getData().get('LIST_ELEMENTS', { listId })
    const before = confirmed()
    try {
      const listElements = await ask(listId)
      // Others have come meanwhile, and these may be the older ones.
      const isOvertaken =
        confirmed() !== before &&
        !isEqual(
          confirmed(),
          keyBy(listElements, ({ uuid }) => uuid),
        )
      if (isOvertaken) return await load({ listId }, noteFailure)
      await inMemoryDb.ensureListStateIsLoaded({ listId })
      await showAtOnce(inMemoryDb, step => takeElements(step, listId, listElements), { staysInMemory: true })
      return held() ?? listElements
    } catch (error) {
      noteFailure(error)
      if (present) return present
      throw error
    }
  }
  return ({ listId }: { listId: number }): Promise<ListElement[]> =>
    followLosses({ resource: 'LIST_ELEMENTS', identifiers: { listId } }, undefined, noteFailure =>
      load({ listId }, noteFailure),
    )
}

export default defineLoaders(collaborators => {
  const { tavrikFetch, merge } = collaborators
  const loadElements = makeElementsLoader(collaborators)
  return {
    LIST_ELEMENTS: {
      load: loadElements,
      loadDeprecated: ({ listId }) => tavrikFetch('GET lists/:listAllId/deprecated-elements', { listAllId: listId }),
    },
    LIST_ELEMENT: {
      async load({ listId, uuid }) {
        const element = (await loadElements({ listId })).find(each => each.uuid === uuid)
        if (!element) throw new TavrikError('NOT_FOUND')
        return element
      },
    },
    CATEGORY_SORT_ORDER: {
      async load({ listId, elementId }) {
        const categorySortOrders = await tavrikFetch(
          'POST lists/:listAllId/category-sort-orders',
          {},
          { listAllId: listId },
        )
        await merge.onCategorySortOrdersArrived({ listId, categorySortOrders })
        const order = categorySortOrders.find(each => each.elementId === elementId)
        if (!order) throw new TavrikError('NOT_FOUND')
        return order
      },
    },
  }
})
