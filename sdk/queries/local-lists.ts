/**
 * The lists on this device as the shared answers read them, and the way in for entries that the server answered with.
 * The answers themselves come later: no start needs them.
 */
import { groupBy, sortBy } from 'es-toolkit'
import type { ListEntry } from '#contract/entries'
import type { List, ListElement } from '#contract/lists'
import type { BoardSurroundings } from '#shared/queries/kanban'
import type { ReadableList } from '#shared/queries/readable-list'
import type { Collaborators, Data } from '../interfaces'
import { makeKeptResults } from '../loaders/kept-results'
import { takeReadEntries } from '../storage/merge'
import { showAtOnce } from '../storage/show-at-once'
import { watchReadScope } from '../sync/subjects'

type HeldLists = typeof import('./held-lists')

export interface LocalLists {
  /** Whether the copy on this device answers for all of these; then they are in memory. */
  areHere(listIds: readonly number[]): Promise<boolean>
  /**
   * What reads the answer from what is held; undefined where that does not answer. Archived entries may be older than the
   * copy; `loadFromCache` is content with whatever there is.
   */
  findAnswers(
    listId: number,
    question: { loadFromCache?: boolean; allowDeprecated?: boolean; onlyDeprecated?: boolean },
  ): Promise<HeldLists | undefined>
  /** For whoever has made sure that the list is held. */
  loadAnswers(): Promise<HeldLists>
  /** As people see it now. Good until the next wait. */
  read(listId: number): ReadableList
  /** Keeps what the server answers, and gives it back with unsent changes on top. */
  arrived(asked: Promise<readonly ListEntry[]> | readonly ListEntry[]): Promise<ListEntry[]>
}
declare module '../interfaces' {
  interface Collaborators {
    localLists: LocalLists
  }
}

/** The live ones, in their order. */
export const elementsOf = (data: Data, listId: number): ListElement[] =>
  sortBy(
    Object.values(data.get('LIST_ELEMENTS', { listId }) ?? {}).filter(({ deprecated_at }) => !deprecated_at),
    ['sortOrder', 'id'],
  )

/** Of all the person's workspaces, in their order. One that the server does not know yet holds nothing. */
export const listsOf = (data: Data) =>
  (data.get('WORKSPACES_WITH_LISTS', {}) ?? []).flatMap(({ lists = [] }) =>
    lists.filter(({ id }) => id !== undefined),
  ) as (List & { id: number })[]

export const readBoardSurroundings = (data: Data, listId: number): BoardSurroundings => ({
  categorySortOrders: data.get('CATEGORY_SORT_ORDERS_PER_LIST', { listId }) ?? [],
  getAccesses() {
    const list = data.get('LIST', { id: listId })
    const ofWorkspace =
      list?.visibility === 1 ? data.get('ACCESSES_PER_WORKSPACE', { workspaceId: list.workspaceId }) : undefined
    return [data.get('ACCESSES_PER_LIST', { listId }) ?? [], ofWorkspace ?? []]
  },
})

export function makeLocalLists(collaborators: Collaborators): LocalLists {
  const { inMemoryDb, optimisticState, failToLoad } = collaborators
  const keep = makeKeptResults(collaborators)
  let answers: HeldLists | undefined
  async function loadAnswers(): Promise<HeldLists> {
    answers ??= await import('./held-lists').catch(failToLoad)
    return answers
  }
  async function areHere(listIds: readonly number[]): Promise<boolean> {
    await optimisticState.initialLoad
    const missing = listIds.filter(listId => !inMemoryDb.isListAvailableOffline({ listId }))
    // Needed from now on, not from the server's answer on: what changes until the socket has joined would be missed.
    if (missing.length) inMemoryDb.ensureStatesAreLoaded({ listIds: missing }).catch(() => {})
    else await inMemoryDb.ensureStatesAreLoaded({ listIds })
    return missing.length === 0
  }
  const isHeld: (...question: Parameters<LocalLists['findAnswers']>) => Promise<boolean> = async (
    listId,
    { loadFromCache, allowDeprecated, onlyDeprecated },
  ) => {
    if (!loadFromCache) return !allowDeprecated && !onlyDeprecated && areHere([listId])
    await optimisticState.initialLoad
    await inMemoryDb.ensureListStateIsLoaded({ listId })
    return true
  }
  async function take(listId: number, entries: readonly ListEntry[]): Promise<void> {
    await inMemoryDb.ensureListStateIsLoaded({ listId })
    await showAtOnce(inMemoryDb, step => takeReadEntries(step, listId, entries))
  }
  return {
    areHere,
    async findAnswers(...question) {
      if (!(await isHeld(...question))) return undefined
      if (answers) return answers
      await loadAnswers()
      // The copy may have gone meanwhile.
      return (await isHeld(...question)) ? answers : undefined
    },
    loadAnswers,
    read(listId) {
      const data = optimisticState.getData()
      return {
        listId,
        elements: elementsOf(data, listId),
        currentUser: data.get('CURRENT_USER', {}) ?? null,
        getUserTagAssignments: () => data.get('USER_TAG_ASSIGNMENTS', {}) ?? [],
        values: () => data.get('LIST_ENTRIES', { listId })?.values() ?? [],
        keep: (key, choose) => keep(listId, key, choose),
      }
    },
    async arrived(asked) {
      const hasLeft = watchReadScope(inMemoryDb)
      const listEntries = await asked
      const staying = listEntries.filter(({ listId }) => !hasLeft(listId))
      const groups = Object.entries(groupBy(staying, ({ listId }) => listId))
      // Where there is no room for them, people are told, and see them all the same.
      await Promise.allSettled(groups.map(([listId, listEntries]) => take(Number(listId), listEntries)))
      const data = optimisticState.getData()
      return listEntries.map(entry => data.get('LIST_ENTRY', entry) ?? entry)
    },
  }
}
