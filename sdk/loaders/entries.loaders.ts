/** The entries of one list: from the copy on this device where the list is kept here, else from the server. */
import type { BodyOf } from '#contract/define'
import { isSameEntry, type ListEntry, sortOrderOf } from '#contract/entries'
import { TavrikError } from '#shared/errors'
import { tryToMatchEntryForFilter } from '#shared/filters/fill-entry'
import { filterListEntries } from '#shared/filters/filter-entries'
import { isFilterEmpty } from '#shared/filters/filter-tree'
import { compileSearch } from '#shared/search/matches'
import { type Collaborators, defineLoaders, type Loaders } from '../interfaces'
import { makeEntryLoader } from './entry.loaders'
import { makeKeptResults, type Question } from './kept-results'

const pageLength = 10_000

export default defineLoaders(collaborators => ({ LIST_ENTRIES: makeEntriesLoader(collaborators) }))

function makeEntriesLoader(collaborators: Collaborators): NonNullable<Loaders['LIST_ENTRIES']> {
  const { inMemoryDb, optimisticState, merge, tavrikFetch, AbortRequestService } = collaborators
  const results = makeKeptResults(collaborators)
  const entryLoader = makeEntryLoader(collaborators)
  const heldIn = (listId: number) => optimisticState.getData().get('LIST_ENTRIES', { listId })
  const surroundings = (listId: number) => {
    const data = optimisticState.getData()
    return { listElementsByUuid: data.get('LIST_ELEMENTS', { listId }) ?? {}, currentUser: data.get('CURRENT_USER', {}) ?? null }
  }
  const find = (question: { listId: number; filter: object | null; orderBy: object | null; archived: Question['archived'] }) =>
    results.find(question as Question)
  /** Whether the copy on this device answers; then it is in memory. */
  async function isHere(listId: number): Promise<boolean> {
    await optimisticState.initialLoad
    if (!inMemoryDb.isListAvailableOffline({ listId })) return false
    await inMemoryDb.ensureListStateIsLoaded({ listId })
    return true
  }
  /** What the server answered, with unsent changes on top. */
  async function arrived(listId: number, listEntries: ListEntry[]): Promise<ListEntry[]> {
    // Where there is no room for them, people are told, and see them all the same.
    await merge.onListEntriesArrived({ listId, listEntries }).catch(() => {})
    const held = heldIn(listId)
    return listEntries.map(entry => held?.get(entry.uuid) ?? entry)
  }
  const ask = async (listId: number, question: BodyOf<'POST lists/:listAllId/entries/filter'>) =>
    arrived(listId, await tavrikFetch('POST lists/:listAllId/entries/filter', question, { listAllId: listId }))

  return {
    async load({ listId }, { loadFromCache, ...question }) {
      const { filter = null, orderBy = null, allowDeprecated, onlyDeprecated, excludeListEntryUUIDs, skip = 0, limit = 100 } = question
      const isLocal = (await isHere(listId)) && !onlyDeprecated
      if (!isLocal && !loadFromCache) return ask(listId, question)
      const archived = allowDeprecated ? (onlyDeprecated ? 'only' : 'all') : 'none'
      const entries = find({ listId, filter, orderBy, archived })
      if (!excludeListEntryUUIDs?.length) return entries.slice(skip, skip + limit)
      const excluded = new Set(excludeListEntryUUIDs)
      return entries
        .slice()
        .filter(({ uuid }) => !excluded.has(uuid))
        .slice(skip, skip + limit)
    },
    async loadAll({ listId }, { filter = null, orderBy = null, loadFromCache, abortKey = null }) {
      const request = AbortRequestService.start({ name: 'entriesLoader.loadAll', abortKey })
      const checkAborted = () => {
        if (request.wasAborted()) throw request.getAbortError()
      }
      try {
        const isLocal = (await isHere(listId)) || loadFromCache
        checkAborted()
        if (isLocal) return find({ listId, filter, orderBy, archived: 'none' }).slice()
        // Pages of the server may overlap when entries move in between.
        const all = new Map<string, ListEntry>()
        for (let skip = 0; ; skip += pageLength) {
          const page = await ask(listId, { filter, orderBy, skip, limit: pageLength })
          checkAborted()
          for (const entry of page) all.set(entry.uuid, entry)
          if (page.length < pageLength) return [...all.values()]
        }
      } finally {
        request.end()
      }
    },
    async count({ listId }, { filter, allowDeprecated }) {
      if (!(await isHere(listId))) return tavrikFetch('POST lists/:listAllId/entries/filter/total', { filter, allowDeprecated }, { listAllId: listId })
      const archived = allowDeprecated ? 'all' : 'none'
      const count = (tree: typeof filter) => find({ listId, filter: tree ?? null, orderBy: null, archived }).length
      return { total: count(null), filteredTotal: count(filter) }
    },
    async loadViaUUID({ listId }, { uuids, allowDeprecated = false }) {
      if (await isHere(listId)) {
        const found = (uuids as string[]).flatMap(uuid => heldIn(listId)?.get(uuid) ?? []).filter(entry => allowDeprecated || !entry.deprecated_at)
        // Archived entries may be older than what is kept here.
        if (!allowDeprecated || found.length === uuids.length) return found
      }
      return arrived(listId, await tavrikFetch('GET lists/:listAllId/entriesViaUUIDs', { listAllId: listId, uuids, allowDeprecated }))
    },
    async loadEntryUsingAllId({ listId }, { listEntryAllId }) {
      if (listEntryAllId === '') throw new TavrikError('NOT_FOUND')
      await inMemoryDb.ensureListStateIsLoaded({ listId })
      // What is held may be outdated: the loader of single entries decides on that.
      for (const entry of heldIn(listId)?.values() ?? []) if (isSameEntry(entry, listEntryAllId)) return entryLoader.load({ listId, uuid: entry.uuid })
      const entry = await tavrikFetch('GET lists/:listAllId/entries/:entryAllId', { listAllId: listId, entryAllId: listEntryAllId })
      return (await arrived(listId, [entry]))[0] as ListEntry
    },
    async search({ listId }, { query, elementId, limit = 5 }) {
      if (!(await isHere(listId)))
        return arrived(listId, await tavrikFetch('GET lists/:listAllId/entries/search', { listAllId: listId, query, elementId, limit }))
      const matches = query ? compileSearch(query, 'contains', Object.values(surroundings(listId).listElementsByUuid)) : () => true
      const found = [...(heldIn(listId)?.values() ?? [])].filter(entry => !entry.deprecated_at && matches(entry))
      return found.sort((a, b) => sortOrderOf(a) - sortOrderOf(b) || (a.id ?? 0) - (b.id ?? 0)).slice(0, limit)
    },
    async applyFilter({ listId }, { listEntries, filter = null }) {
      const given = listEntries as ListEntry[]
      if (isFilterEmpty(filter) || !given.length) return given
      if (optimisticState.getData().get('LIST_ELEMENTS', { listId })) return [...filterListEntries({ listEntries: given, filter, ...surroundings(listId) })]
      const listEntryIds = given.flatMap(({ id }) => id ?? [])
      if (!listEntryIds.length) return []
      const ids = await tavrikFetch('POST lists/:listAllId/filter/listEntryIds', { listEntryIds, filter }, { listAllId: listId })
      return ids.flatMap(id => given.find(entry => entry.id === id) ?? [])
    },
    tryToMatchFilter({ listId }, { listEntry, filter, userId }) {
      const elementsById = Object.fromEntries(Object.values(surroundings(listId).listElementsByUuid).map(element => [element.id, element]))
      return tryToMatchEntryForFilter({ entry: listEntry as ListEntry, filter, elementsById, userId } as never)
    },
  }
}
