/** Pages and counts of one list. */
import { partition } from 'es-toolkit'
import type { BodyOf, QueryOf } from '#contract/define'
import type { ListEntry } from '#contract/entries'
import type { Counts, ListViewData } from '#contract/entry-queries'
import { filterTermModi } from '../constants/data-model/filters'
import { compileSearch } from '../search/matches'
import { isDoneFirst, type TaskData } from '../tasks/tasks'
import { askedOf, byHand, type EntryQuery, findEntries, type ReadableList } from './readable-list'

export function withoutEntries(entries: ListEntry[], uuids: readonly unknown[] = []): ListEntry[] {
  const excluded = new Set(uuids)
  return excluded.size ? entries.filter(({ uuid }) => !excluded.has(uuid)) : entries
}

export function readPage(
  list: ReadableList,
  {
    skip = 0,
    limit = 100,
    excludeListEntryUUIDs: excluded = [],
    ...question
  }: BodyOf<'POST lists/:listAllId/entries/filter'>,
): ListEntry[] {
  const entries = findEntries(list, question)
  if (!excluded.length) return entries.slice(skip, skip + limit)
  return withoutEntries(entries.slice(0, skip + limit + excluded.length), excluded).slice(skip, skip + limit)
}

export const countEntries = (list: ReadableList, { filter, allowDeprecated }: EntryQuery): Counts => ({
  total: findEntries(list, { allowDeprecated }).length,
  filteredTotal: findEntries(list, { filter, allowDeprecated }).length,
})

/** Over all fields, in the order made by hand. */
export function searchEntries(
  list: ReadableList,
  { query, limit = 5 }: Omit<QueryOf<'GET lists/:listAllId/entries/search'>, 'elementId'>,
): ListEntry[] {
  const matches = query ? askedOf(list, compileSearch(query, filterTermModi.CONTAINS, list.elements, true)) : () => true
  const found: ListEntry[] = []
  for (const entry of findEntries(list, { orderBy: byHand }).slice()) {
    if (found.length >= limit) break
    if (matches(entry)) found.push(entry)
  }
  return found
}

type ListViewQuestion = Omit<BodyOf<'POST lists/:listAllId/entries/filter/list'>, 'taskStyle'> & {
  /** With it the done entries follow the others. Null: the list has no stages, so all are open. */
  taskData?: TaskData | null
}

export function readListView(
  list: ReadableList,
  { filter, sort, skip = 0, limit = 100, taskData }: ListViewQuestion,
): ListViewData {
  const all = findEntries(list)
  const filtered = findEntries(list, { filter, orderBy: [sort ?? [], byHand].flat() })
  const countData = { total: all.length, filteredTotal: filtered.length }
  if (taskData === undefined) return { listEntries: filtered.slice(skip, skip + limit), countData }

  const isDone = (entry: ListEntry) => taskData !== null && isDoneFirst(entry, taskData)
  const [done, todo] = partition(filtered.slice(), isDone)
  const allDone = all.slice().filter(isDone).length
  return {
    listEntries: [...todo, ...done].slice(skip, skip + limit),
    countData,
    countDataPerGroup: {
      todo: { total: all.length - allDone, filteredTotal: todo.length },
      done: { total: allDone, filteredTotal: done.length },
    },
  }
}
