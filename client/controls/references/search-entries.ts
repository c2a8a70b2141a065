import { partition, uniqBy } from 'es-toolkit'
import { closestFirst, type Scope } from '#client/core'
import type { FilterTree, ListEntry } from '#contract/entries'
import type { ListElement } from '#contract/lists'
import { typeNameOf } from '#shared/entries/rules'
import type { FilterTree as FilterTreeOfTerms } from '#shared/filters/filter-tree'
import { makeFilterTreeBuilder } from '#shared/filters/filter-tree-builder'
import { compileScore, readSearchQuery } from '#shared/search/scores'

/** How many entries of a search are looked through for those that hold every word, for each one that is shown. */
const searchedPerResult = 4

interface EntrySearch {
  listId: number
  elements: Promise<readonly ListElement[]>
  filter: FilterTree | null
  excludedUUIDs: readonly string[]
  /** Of fields that are not to be told, such as by a public form. */
  hiddenUuids?: readonly string[]
  limit: number
}

/** In any of its fields. */
export function compileHoldsEveryWord(query: string, elements: readonly ListElement[]): (entry: ListEntry) => boolean {
  const scores = readSearchQuery(query).lowerQueryWords.map(word => compileScore(readSearchQuery(word), elements))
  return entry => scores.every(scoreOf => scoreOf(entry) > 0)
}

/**
 * A search goes by titles first. Where these are numbers, one that happens to hold a single word came before the entry that
 * was described by its other fields.
 */
function putCompleteFirst(query: string, entries: readonly ListEntry[], elements: readonly ListElement[]): ListEntry[] {
  const [complete, partial] = partition(entries, compileHoldsEveryWord(query, elements))
  return [...complete, ...partial]
}

const namesOf = ({ displayString }: ListEntry) => [displayString]

/** Finds entries of one list by what is typed; without a word the newest. */
export function makeEntrySearch(
  scope: Scope,
  { listId, elements, filter, excludedUUIDs, hiddenUuids = [], limit }: EntrySearch,
) {
  const store = scope.service('TavrikStore')
  const appConfig = scope.service('appConfig')
  const newest = {
    limit,
    excludeListEntryUUIDs: [...excludedUUIDs],
    orderBy: { column: 'created_at', direction: 'desc' } as const,
  }

  /** A public list, or one behind a link, can be read by people who are no members: the search over all lists lacks it. */
  async function isAmongOwnLists(): Promise<boolean> {
    const workspaces = await store.getWorkspacesWithListsForMe()
    return workspaces.some(({ lists = [] }) => lists.some(({ id }) => id === listId))
  }

  /**
   * Where the search over all lists would pay no heed to a filter, or leaves this one out. Titles come first; where they are
   * numbers, people look for what stands beside them.
   */
  async function findByTexts(query: string): Promise<ListEntry[]> {
    const listElements = await elements
    const { term } = makeFilterTreeBuilder({ listElements })
    const load = async (fields: readonly ListElement[]) => {
      const terms = fields.map(({ id }) => ({ ...term({ elementId: id, value: query }), ignoresAccents: true }))
      const tree: FilterTreeOfTerms = {
        AND: { ...(filter && { AND: filter as FilterTreeOfTerms }), OR: { TERMS: terms } },
      }
      return terms.length ? store.entries({ listId }).load({ ...newest, filter: tree }) : []
    }
    const [titles, others] = partition(
      listElements.filter(element => typeNameOf(element) === 'Textfield' && !hiddenUuids.includes(element.uuid)),
      ({ isPrimary }) => Boolean(isPrimary),
    )
    const named = closestFirst(await load(titles), query, namesOf)
    const described = named.length < limit ? await load(others) : []
    return uniqBy([...named, ...described], ({ uuid }) => uuid).slice(0, limit)
  }

  return async (query: string): Promise<readonly ListEntry[]> => {
    if (!query) return store.entries({ listId }).load({ ...newest, filter })
    if (filter || scope.service('AuthenticationService').isGuest() || !(await isAmongOwnLists()))
      return findByTexts(query)
    const { listEntries } = await store.globalEntries().search({
      query,
      listIds: [listId],
      limit: limit * searchedPerResult,
      excludeListEntryUUIDs: [...excludedUUIDs],
      // The list may be of a kind that only another app shows.
      searchInAllApps: true,
      loadFromCache: appConfig.get('offlineFirst'),
    } as never)
    return putCompleteFirst(query, listEntries, await elements).slice(0, limit)
  }
}
