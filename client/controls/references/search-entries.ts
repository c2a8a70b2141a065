import type { Scope } from '#client/core'
import type { FilterTree, ListEntry } from '#contract/entries'
import type { ListElement } from '#contract/lists'
import type { FilterTree as FilterTreeOfTerms } from '#shared/filters/filter-tree'
import { makeFilterTreeBuilder } from '#shared/filters/filter-tree-builder'

interface EntrySearch {
  listId: number
  elements: Promise<readonly ListElement[]>
  filter: FilterTree | null
  excludedUUIDs: readonly string[]
  limit: number
}

/** Finds entries of one list by what is typed; without a word the newest. */
export function makeEntrySearch(scope: Scope, { listId, elements, filter, excludedUUIDs, limit }: EntrySearch) {
  const store = scope.service('TavrikStore')
  const appConfig = scope.service('appConfig')
  const newest = {
    limit,
    excludeListEntryUUIDs: [...excludedUUIDs],
    orderBy: { column: 'created_at', direction: 'desc' } as const,
  }

  /** Where the search over all lists would pay no heed to a filter, or is not for guests, the title decides. */
  async function findByTitle(query: string): Promise<ListEntry[]> {
    const listElements = await elements
    const primary = listElements.find(({ isPrimary }) => isPrimary)
    const { term, filterTree } = makeFilterTreeBuilder({ listElements })
    const terms = primary?.id === undefined ? [] : [term({ elementId: primary.id, value: query })]
    const tree = filterTree({ terms, baseTree: (filter ?? undefined) as FilterTreeOfTerms | undefined })
    return store.entries({ listId }).load({ ...newest, filter: tree })
  }

  return async (query: string): Promise<readonly ListEntry[]> => {
    if (!query) return store.entries({ listId }).load({ ...newest, filter })
    if (filter || scope.service('AuthenticationService').isGuest()) return findByTitle(query)
    const { listEntries } = await store.globalEntries().search({
      query,
      listIds: [listId],
      limit,
      excludeListEntryUUIDs: [...excludedUUIDs],
      // The list may be of a kind that only another app shows.
      searchInAllApps: true,
      loadFromCache: appConfig.get('offlineFirst'),
    } as never)
    return listEntries
  }
}
