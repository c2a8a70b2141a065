/** The entries of one list: from the copy on this device where the list is kept here, else from the server. */
import { isSameEntry, type ListEntry, sortOrderOf } from '#contract/entries'
import { TavrikError } from '#shared/errors'
import { tryToMatchEntryForFilter } from '#shared/filters/fill-entry'
import { filterListEntries } from '#shared/filters/filter-entries'
import { isFilterEmpty } from '#shared/filters/filter-tree'
import { compileSearch } from '#shared/search/matches'
import { type Collaborators, defineLoaders, type Loaders } from '../interfaces'
import { startAbortable } from './abort'
import { makeKeptResults } from './kept-results'

const pageLength = 10_000

export default defineLoaders(collaborators => ({ LIST_ENTRIES: makeEntriesLoader(collaborators), LIST_ENTRY: makeEntryLoader(collaborators) }))

function makeEntriesLoader({ inMemoryDb, optimisticState, merge, tavrikFetch }: Collaborators): NonNullable<Loaders['LIST_ENTRIES']> {
  const results = makeKeptResults({ optimisticState })
  const heldIn = (listId: number) => optimisticState.getData().get('LIST_ENTRIES', { listId })
  const surroundings = (listId: number) => {
    const data = optimisticState.getData()
    return { listElementsByUuid: data.get('LIST_ELEMENTS', { listId }) ?? {}, currentUser: data.get('CURRENT_USER', {}) ?? null }
  }
  /** Whether the copy on this device answers; then it is in memory. */
  async function isHere(listId: number): Promise<boolean> {
    await optimisticState.initialLoad
    if (!inMemoryDb.isListAvailableOffline({ listId })) return false
    await inMemoryDb.ensureListStateIsLoaded({ listId })
    return true
  }
  /** Answers go on at once; the data takes them in meanwhile. With unsent changes on top people see what they made of them. */
  async function arrived(listId: number, listEntries: ListEntry[]): Promise<ListEntry[]> {
    await merge.onListEntriesArrived({ listId, listEntries })
    const held = heldIn(listId)
    return listEntries.map(entry => held?.get(entry.uuid) ?? entry)
  }

  const loader = {
    async load({ listId }, { loadFromCache, ...question }) {
      const { filter, orderBy, allowDeprecated, onlyDeprecated, excludeListEntryUUIDs, skip = 0, limit = 100 } = question
      const isLocal = (await isHere(listId)) && !onlyDeprecated
      if (!isLocal && !loadFromCache) return arrived(listId, await tavrikFetch('POST lists/:listAllId/entries/filter', question, { listAllId: listId }))
      const archived = allowDeprecated ? (onlyDeprecated ? 'only' : 'all') : 'none'
      const entries = results.find({ listId, filter: filter ?? null, orderBy: (orderBy ?? null) as never, archived })
      if (!excludeListEntryUUIDs?.length) return entries.slice(skip, skip + limit)
      const excluded = new Set(excludeListEntryUUIDs)
      return entries
        .slice()
        .filter(({ uuid }) => !excluded.has(uuid))
        .slice(skip, skip + limit)
    },
    async loadAll({ listId }, { filter, orderBy, loadFromCache, abortKey = null }) {
      const checkAborted = startAbortable('entriesLoader.loadAll', abortKey)
      // Pages of the server may overlap when entries move in between.
      const all = new Map<string, ListEntry>()
      for (let skip = 0; ; skip += pageLength) {
        const page = await loader.load({ listId }, { filter, orderBy, loadFromCache, skip, limit: pageLength })
        checkAborted()
        for (const entry of page) all.set(entry.uuid, entry)
        if (page.length < pageLength) return [...all.values()]
      }
    },
    async count({ listId }, { filter, allowDeprecated }) {
      if (!(await isHere(listId))) return tavrikFetch('POST lists/:listAllId/entries/filter/total', { filter, allowDeprecated }, { listAllId: listId })
      const archived = allowDeprecated ? 'all' : 'none'
      const count = (tree: typeof filter) => results.find({ listId, filter: tree ?? null, orderBy: null, archived }).length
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
      for (const entry of heldIn(listId)?.values() ?? []) if (isSameEntry(entry, listEntryAllId)) return entry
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
  } satisfies NonNullable<Loaders['LIST_ENTRIES']>
  return loader
}

function makeEntryLoader({ inMemoryDb, optimisticState, merge, tavrikFetch }: Collaborators): NonNullable<Loaders['LIST_ENTRY']> {
  return {
    /** Each source stands in for the other: the device first for lists that are kept here, else the server. */
    async load({ listId, uuid }, params) {
      await inMemoryDb.ensureListStateIsLoaded({ listId })
      const held = () => optimisticState.getData().get('LIST_ENTRY', { listId, uuid })
      const isEnough =
        params?.loadFromCache ||
        inMemoryDb.isListAvailableOffline({ listId }) ||
        optimisticState.isActionQueuedFor({ resource: 'LIST_ENTRY', identifiers: { listId, uuid } })
      if (!isEnough || !held()) {
        try {
          const entry = await tavrikFetch('GET lists/:listAllId/entries/:entryAllId', { listAllId: listId, entryAllId: uuid })
          await merge.onListEntriesArrived({ listId, listEntries: [entry] })
        } catch (error) {
          if (!held()) throw error
        }
      }
      const entry = held()
      if (!entry) throw new TavrikError('NOT_FOUND')
      return entry
    },
  }
}
