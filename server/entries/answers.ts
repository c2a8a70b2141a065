/** Answers about the entries of one list: pages, counts, searches. All of them see the list as the person does who asks. */
import { pick } from 'es-toolkit'
import type { AllId, BodyOf, QueryOf } from '#contract/define'
import type { ListEntry } from '#contract/entries'
import { filterTermModi } from '#shared/constants/data-model/filters'
import { toISODateString } from '#shared/dates/days'
import { TavrikError } from '#shared/errors'
import { isFilterTree } from '#shared/filters/check-tree'
import { compileFilter } from '#shared/filters/filter-entries'
import type { FilterTree } from '#shared/filters/filter-tree'
import { compileSearch } from '#shared/search/matches'
import { compileOrder } from '#shared/sorting/entry-order'
import type { KeptEntries } from '#shared/sorting/kept-entries'
import type { OrderBy } from '#shared/sorting/sorting-handler'
import { getId } from '../lists/records'
import { type From, listPlace, requireRight } from '../lists/rights'
import { heldLists } from './held-lists'
import { getSight, type Sight } from './sight'

/** One answer never holds more. */
const longestPage = 10_000

interface Question {
  filter?: object | null
  orderBy?: object | null
  allowDeprecated?: boolean
  onlyDeprecated?: boolean
}

/** The list that somebody asks about. A long one is read in pieces, so that nobody else has to wait for it. */
export async function openForReading(from: From, listAllId: AllId): Promise<Sight> {
  const listId = getId(from.database, 'lists', listAllId)
  requireRight(from, listPlace(listId), 'getListEntries')
  await heldLists(from.database).prepare(listId)
  return getSight(from, listId)
}

/** The whole answer, kept up for the next page. It is worked out anew for another reader, another day and other settings. */
function answer({ caller: { user, accessUuid } }: From, sight: Sight, question: Question): KeptEntries {
  const { filter = null, orderBy = null, allowDeprecated = false, onlyDeprecated = false } = question
  const isOrder = [orderBy ?? []].flat().every(criterion => typeof criterion === 'object' && criterion !== null)
  if (!isOrder || (filter && !isFilterTree(filter))) throw new TavrikError('API_VALIDATION_FAILED', 'filter or orderBy has no known form')
  const settings = pick({ ...user?.settings }, ['language', 'startOfTheWeek'])
  const today = toISODateString({ date: Date.now(), timezone: user?.timezone })
  const reader = [user?.id, accessUuid, user?.timezone, settings, today, sight.right.roleId, sight.right.restrictionsId]

  return sight.list.keep(JSON.stringify([reader, filter, orderBy, allowDeprecated, onlyDeprecated]), () => {
    const context = { listElementsByUuid: sight.elementsByUuid, currentUser: user, userTagAssignments: [] }
    const matches = compileFilter(filter as FilterTree | null, context)
    const isMeant = (entry: ListEntry) => (entry.deprecated_at ? allowDeprecated : !(allowDeprecated && onlyDeprecated))
    return {
      // Without criteria the entries stand as they are held.
      order: compileOrder((orderBy ?? []) as OrderBy, { listElements: sight.elements, currentUser: user }),
      isWanted: entry => isMeant(entry) && sight.sees(entry) && matches(entry),
    }
  })
}

export function readPage(
  from: From,
  sight: Sight,
  { limit = 100, skip = 0, excludeListEntryUUIDs = [], ...question }: BodyOf<'POST lists/:listAllId/entries/filter'>,
) {
  const excluded = new Set(excludeListEntryUUIDs)
  const entries = answer(from, sight, question).slice(excluded.size ? 0 : skip, skip + Math.min(limit, longestPage) + excluded.size)
  const left = excluded.size ? entries.filter(({ uuid }) => !excluded.has(uuid)).slice(skip, skip + limit) : entries
  return left.map(sight.show)
}

export function countEntries(from: From, sight: Sight, { filter, allowDeprecated }: BodyOf<'POST lists/:listAllId/entries/filter/total'>) {
  return { total: answer(from, sight, { allowDeprecated }).length, filteredTotal: answer(from, sight, { filter, allowDeprecated }).length }
}

export function readByUuids({ list, sees, show }: Sight, { uuids, allowDeprecated }: QueryOf<'GET lists/:listAllId/entriesViaUUIDs'>): ListEntry[] {
  const entries = uuids.flatMap(uuid => list.get(String(uuid)) ?? [])
  return entries.filter(entry => sees(entry) && (allowDeprecated || !entry.deprecated_at)).map(show)
}

/** In the order made by hand, as a list on the device answers. */
export function searchEntries(from: From, sight: Sight, { query, limit = 5 }: QueryOf<'GET lists/:listAllId/entries/search'>): ListEntry[] {
  const matches = query ? compileSearch(query, filterTermModi.CONTAINS, sight.elements) : () => true
  const found: ListEntry[] = []
  for (const entry of answer(from, sight, { orderBy: [{ column: 'sortOrder', direction: 'asc' }] }).slice()) {
    if (found.length >= limit) break
    if (matches(entry)) found.push(sight.show(entry))
  }
  return found
}

/** Which of these match. */
export function filterIds(from: From, sight: Sight, { listEntryIds, filter }: BodyOf<'POST lists/:listAllId/filter/listEntryIds'>): number[] {
  const asked = new Set(listEntryIds)
  const matching = new Set<unknown>()
  for (const { id } of answer(from, sight, { filter, allowDeprecated: true }).slice()) if (asked.has(id)) matching.add(id)
  return (listEntryIds as number[]).filter(id => matching.has(id))
}
