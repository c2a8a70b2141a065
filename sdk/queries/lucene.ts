/** Searches in the lucene style. They never ask the server: a list that is not kept on this device has no results. */
import { keyBy, uniq } from 'es-toolkit'
import type { LoadParamsOf } from '#contract/define'
import type { ListEntry } from '#contract/entries'
import type { FoundPages } from '#contract/global-entries'
import { isListSupportedByApp } from '#shared/apps/app-rules'
import type { AppType } from '#shared/apps/apps'
import { findEntries } from '#shared/queries/readable-list'
import { searchEntriesByTree, searchPagesByTree } from '#shared/search/lucene-entries'
import type { Collaborators } from '../interfaces'
import { listsOf } from './local-lists'

type Question = LoadParamsOf<'GLOBAL_ENTRIES', 'luceneSearch'>

async function openLists(
  { optimisticState, inMemoryDb, localLists, settings }: Collaborators,
  listIds: Question['restrictToListIds'],
) {
  await optimisticState.initialLoad
  const all = listsOf(optimisticState.getData())
  const meant = listIds
    ? uniq(listIds).flatMap(listId => all.find(({ id }) => id === listId) ?? [])
    : all.filter(list => isListSupportedByApp({ appType: settings.appType as AppType, list }))
  const lists = meant.filter(({ id }) => inMemoryDb.isListAvailableOffline({ listId: id }))
  await inMemoryDb.ensureStatesAreLoaded({ listIds: lists.map(({ id }) => id) })

  const data = optimisticState.getData()
  const searched = lists.map(list => {
    const readable = localLists.read(list.id)
    const findEntry = (uuid: string) => data.get('LIST_ENTRY', { listId: list.id, uuid })
    return { list, elements: readable.elements, getEntries: () => findEntries(readable).slice(), findEntry }
  })
  /** Each list once, where its first entry stands. */
  const findRelated = (entries: readonly ListEntry[]) =>
    uniq(entries.map(({ listId }) => listId)).flatMap(listId => searched.find(({ list }) => list.id === listId) ?? [])
  return { searched, findRelated }
}

export async function luceneSearch(collaborators: Collaborators, { query, limit, restrictToListIds }: Question) {
  const { searched, findRelated } = await openLists(collaborators, restrictToListIds)
  const entries = searchEntriesByTree(searched, query, limit ?? Number.POSITIVE_INFINITY)
  return { entries, lists: findRelated(entries).map(({ list }) => list) }
}

export async function luceneSearchSubentries(
  collaborators: Collaborators,
  { query, limit, restrictToListIds, restrictToEntryUUIDs }: Question & { restrictToEntryUUIDs?: unknown[] | null },
): Promise<FoundPages> {
  const { searched, findRelated } = await openLists(collaborators, restrictToListIds)
  const pages = searchPagesByTree(searched, { query, limit: limit ?? Number.POSITIVE_INFINITY, restrictToEntryUUIDs })
  const entries = pages.map(({ rootEntry }) => rootEntry)
  const found: FoundPages = { entries, lists: [], matchedEntries: {}, elements: {} }
  for (const { list, elements } of findRelated(entries)) {
    const own = pages.filter(({ rootEntry }) => rootEntry.listId === list.id)
    found.lists.push(list)
    found.elements[list.id] = keyBy(elements, ({ uuid }) => uuid)
    found.matchedEntries[list.id] = Object.fromEntries(own.map(({ rootEntry, matched }) => [rootEntry.uuid, matched]))
  }
  return found
}
