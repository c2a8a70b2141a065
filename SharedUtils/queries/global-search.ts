/** Finds a text in many lists, the best answers first. */
import { uniq } from 'es-toolkit'
import type { QueryOf } from '#contract/define'
import type { ListEntry } from '#contract/entries'
import type { SearchResult } from '#contract/global-entries'
import type { List, Workspace } from '#contract/lists'
import { isListSupportedByApp } from '../apps/app-rules'
import type { AppType } from '../apps/apps'
import { compileDistance } from '../search/closest'
import { compileScore, readSearchQuery } from '../search/scores'
import { compareHeld } from '../sorting/held-order'
import { askedOf, type ReadableList } from './readable-list'

const weightOfPreferred = 10

interface SearchContext {
  /** All that the reader has, with their lists. */
  workspaces: readonly Workspace[]
  appType: AppType
  /** Undefined for a list that can't be searched here. May wait, and throws to end the search. */
  open(list: List): Promise<ReadableList | undefined>
}

export async function searchLists(
  question: QueryOf<'GET entries/search'>,
  { workspaces, appType, open }: SearchContext,
): Promise<SearchResult> {
  const { listIds, preferredListIds = [], searchInArchive = false, searchInAllApps, skip = 0, limit = 20 } = question
  const { includeRelatedLists = true, includeRelatedListElements = true, includeRelatedWorkspaces = true } = question
  const query = readSearchQuery(question.query.trim())
  const excluded = new Set(question.excludeListEntryUUIDs)
  const isMeant = (list: List) =>
    (!listIds || listIds.includes(list.id)) && (searchInAllApps || isListSupportedByApp({ appType, list }))
  const places = workspaces.flatMap(workspace =>
    (workspace.lists ?? []).filter(isMeant).map(list => ({ list, workspace })),
  )

  const searched = new Map<number, (typeof places)[number] & Pick<ReadableList, 'elements'>>()
  const distanceOf = compileDistance(query.lowerQuery)
  let best: { entry: ListEntry; score: number; distance: number }[] = []
  for (const place of query.lowerQuery ? places : []) {
    const list = await open(place.list)
    if (!list) continue
    searched.set(list.listId, { ...place, elements: list.elements })
    const scoreOf = askedOf(list, compileScore(query, list.elements))
    const weight = preferredListIds.includes(list.listId) ? weightOfPreferred : 1
    for (const entry of list.values()) {
      const score = Boolean(entry.deprecated_at) === searchInArchive && !excluded.has(entry.uuid) ? scoreOf(entry) : 0
      if (score > 0) best.push({ entry, score: score * weight, distance: distanceOf(entry.displayString) })
    }
    // One more than the page tells whether there are more.
    best = best
      .sort(
        (one, other) => other.score - one.score || one.distance - other.distance || compareHeld(one.entry, other.entry),
      )
      .slice(0, skip + limit + 1)
  }

  const listEntries = best.slice(skip, skip + limit).map(({ entry }) => entry)
  const related = uniq(listEntries.map(({ listId }) => listId)).flatMap(listId => searched.get(listId) ?? [])
  return {
    thereAreMoreResults: best.length > skip + limit,
    listEntries,
    ...(includeRelatedLists && { lists: related.map(({ list }) => list) }),
    ...(includeRelatedListElements && { listElements: related.flatMap(({ elements }) => elements) }),
    ...(includeRelatedWorkspaces && { workspaces: related.map(({ workspace }) => workspace) }),
  }
}
