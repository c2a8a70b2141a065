/** The entries of one list: from the copy on this device where the list is kept here, else from the server. */
import type { BodyOf } from '#contract/define'
import type { ListEntry, NewEntry } from '#contract/entries'
import { hasAllId } from '#contract/lists'
import { TavrikError } from '#shared/errors/errors'
import { type FilterTree, isFilterEmpty } from '#shared/filters/filter-tree'
import { type Collaborators, defineLoaders, type LoadersByResource } from '../interfaces'
import { runAbortable } from '../queries/abortable'
import { loadAllPages } from '../queries/all-pages'
import { askForEntries } from '../transport/entries'
import { makeEntryLoader } from './entry.loaders'

export default defineLoaders(collaborators => ({ LIST_ENTRIES: makeEntriesLoader(collaborators) }))

function makeEntriesLoader(collaborators: Collaborators): NonNullable<LoadersByResource['LIST_ENTRIES']> {
  const { inMemoryDb, optimisticState, localLists, tavrikFetch, AbortRequestService } = collaborators
  const entryLoader = makeEntryLoader(collaborators)
  const heldIn = (listId: number) => optimisticState.getData().get('LIST_ENTRIES', { listId })
  const isHere = (listId: number) => localLists.areHere([listId])
  const ask = async (listId: number, question: BodyOf<'POST lists/:listAllId/entries/filter'>) =>
    localLists.arrived(tavrikFetch('POST lists/:listAllId/entries/filter', question, { listAllId: listId }))

  return {
    async load({ listId }, { loadFromCache, ...question }) {
      const answers = await localLists.findAnswers(listId, { ...question, loadFromCache })
      return answers ? answers.readPage(localLists.read(listId), question) : ask(listId, question)
    },
    loadAll: ({ listId }, { filter, orderBy, loadFromCache, abortKey }) =>
      runAbortable(AbortRequestService, { name: 'entriesLoader.loadAll', abortKey }, async checkAborted => {
        const answers = await localLists.findAnswers(listId, { loadFromCache })
        checkAborted()
        if (answers) return answers.findEntries(localLists.read(listId), { filter, orderBy }).slice()
        return loadAllPages(page => ask(listId, { filter, orderBy, ...page }), checkAborted)
      }),
    async count({ listId }, question) {
      const answers = await localLists.findAnswers(listId, question)
      if (answers) return answers.countEntries(localLists.read(listId), question)
      return tavrikFetch('POST lists/:listAllId/entries/filter/total', question, { listAllId: listId })
    },
    async loadViaUUID({ listId }, { uuids, allowDeprecated = false }) {
      if (await isHere(listId)) {
        const found = (uuids as string[])
          .flatMap(uuid => heldIn(listId)?.get(uuid) ?? [])
          .filter(entry => allowDeprecated || !entry.deprecated_at)
        if (!allowDeprecated || found.length === uuids.length) return found
      }
      return localLists.arrived(askForEntries(tavrikFetch, listId, { uuids: uuids as string[], allowDeprecated }))
    },
    async loadEntryUsingAllId({ listId }, { listEntryAllId }) {
      if (listEntryAllId === '') throw new TavrikError('NOT_FOUND')
      await inMemoryDb.ensureListStateIsLoaded({ listId })
      // What is held may be outdated: the loader of single entries decides on that.
      for (const entry of heldIn(listId)?.values() ?? [])
        if (hasAllId(entry, listEntryAllId)) return entryLoader.load({ listId, uuid: entry.uuid })
      const asked = tavrikFetch('GET lists/:listAllId/entries/:entryAllId', {
        listAllId: listId,
        entryAllId: listEntryAllId,
      })
      return (await localLists.arrived(asked.then(entry => [entry])))[0] as ListEntry
    },
    async search({ listId }, question) {
      const answers = await localLists.findAnswers(listId, {})
      if (answers) return answers.searchEntries(localLists.read(listId), question)
      return localLists.arrived(tavrikFetch('GET lists/:listAllId/entries/search', { listAllId: listId, ...question }))
    },
    async applyFilter({ listId }, { listEntries, filter = null }) {
      const given = listEntries as ListEntry[]
      if (isFilterEmpty(filter) || !given.length) return given
      if (optimisticState.getData().get('LIST_ELEMENTS', { listId })) {
        const { compileListFilter } = await localLists.loadAnswers()
        return given.filter(compileListFilter(localLists.read(listId), filter))
      }
      const byId = new Map(given.flatMap(entry => (entry.id === undefined ? [] : [[entry.id, entry] as const])))
      if (!byId.size) return []
      const ids = await tavrikFetch(
        'POST lists/:listAllId/filter/listEntryIds',
        { listEntryIds: [...byId.keys()], filter },
        { listAllId: listId },
      )
      return ids.flatMap(id => byId.get(id) ?? [])
    },
    async tryToMatchFilter({ listId }, { listEntry, filter, userId }) {
      const { fillByFilter } = await localLists.loadAnswers()
      return fillByFilter(localLists.read(listId), listEntry as NewEntry, filter as FilterTree, userId) as ListEntry
    },
  }
}
