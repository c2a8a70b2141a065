/**
 * When entries go to another list: which list that was the last time, and which field there got the values of which
 * field here.
 */
import type { ElementMapSuggestions } from '#contract/list-exchange'
import type { List, ListElement } from '#contract/lists'
import { elementcategoriesByName } from '#shared/elements/element-categories'
import { canTakeValuesOf } from '#shared/elements/elements'
import { seesElement } from '#shared/lists/sees-element'
import { readElements } from '../elements/elements'
import { findRight, listTarget, permits, type ReadContext, requireRight, type WriteContext } from '../rights/rights'
import { getRecord } from './records'
import { showList } from './show-list'

type Mapping = ElementMapSuggestions['suggestionsMap']

/** Without a mapping of its own the last one stays. */
export function noteMapping(
  { database, caller, now }: WriteContext,
  listId: number,
  targetListId: number,
  mapping: Readonly<Mapping> | null | undefined,
): void {
  if (!caller.user) return
  const given = mapping && Object.keys(mapping).length ? JSON.stringify(mapping) : null
  database
    .prepare(
      `INSERT INTO listMappings (userId, listId, targetListId, mapping, updated_at) VALUES (?, ?, ?, ?, ?)
      ON CONFLICT DO UPDATE SET mapping = coalesce(excluded.mapping, mapping), updated_at = excluded.updated_at`,
    )
    .run(caller.user.id, listId, targetListId, given, now)
}

const readMappings = ({ database, caller }: ReadContext, listId: number) =>
  database
    .prepare('SELECT * FROM listMappings WHERE userId = ? AND listId = ? ORDER BY updated_at DESC')
    .all(caller.user?.id ?? 0, listId) as unknown as {
    targetListId: number
    mapping: string | null
    updated_at: string
  }[]

export function findLastTarget(from: ReadContext, listId: number): List | null {
  const last = readMappings(from, listId).find(({ targetListId }) =>
    permits(findRight(from, listTarget(targetListId)), 'createListEntries'),
  )
  return last ? showList(from, getRecord(from.database, 'lists', last.targetListId)) : null
}

/** The better reasons first: a field that has one of them is not taken away by a weaker one. */
const likenesses: readonly ((own: ListElement, other: ListElement) => boolean)[] = [
  (own, other) => Boolean(own.isPrimary && other.isPrimary),
  (own, other) => Boolean(own.resourceRole) && own.resourceRole === other.resourceRole,
  (own, other) => own.name.toLowerCase() === other.name.toLowerCase(),
  // Square metres are no price, and a wrong number is hard to see in a sum.
  own => own.elementcategory !== elementcategoriesByName.Number.id,
]

/** What the person chose stays as long as it fits, also the choice of nothing. */
function suggest(sources: readonly ListElement[], targets: readonly ListElement[], chosen: Readonly<Mapping>): Mapping {
  const mapping: Mapping = Object.fromEntries(sources.map(({ uuid }) => [uuid, null]))
  const open = new Set(sources.filter(({ uuid }) => chosen[uuid] !== null))
  const free = new Set(targets)
  for (const isAlike of [(own: ListElement, other: ListElement) => chosen[own.uuid] === other.uuid, ...likenesses]) {
    for (const own of open) {
      const match = [...free].find(other => canTakeValuesOf(other, own) && isAlike(own, other))
      if (!match) continue
      mapping[own.uuid] = match.uuid
      open.delete(own)
      free.delete(match)
    }
  }
  return mapping
}

export function suggestMapping(from: ReadContext, listId: number, targetListId: number): ElementMapSuggestions {
  const readSeen = (id: number) => {
    const right = requireRight(from, listTarget(id), 'getListElements')
    return readElements(from.database, id).filter(element => seesElement(right, element))
  }
  const sourceListElements = readSeen(listId)
  const targetListElements = readSeen(targetListId)
  const last = readMappings(from, listId).find(each => each.targetListId === targetListId)
  return {
    suggestionsMap: suggest(sourceListElements, targetListElements, JSON.parse(last?.mapping ?? '{}')),
    ...(last?.mapping && { suggestionsMap_updated_at: last.updated_at }),
    sourceListElements,
    targetListElements,
  }
}
