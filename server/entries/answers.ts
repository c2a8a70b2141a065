/** The ways into a list for whoever reads it. */
import type { AllId } from '#contract/define'
import { getId } from '../lists/records'
import { log } from '../log'
import { findRight, listTarget, permits, type ReadContext, requireRight } from '../rights/rights'
import { heldLists } from './held-lists'
import { getVisibleList, type VisibleList } from './visible-list'

/**
 * For looking up entries. Whoever walks through all of them prepares the list first, so that nobody else has to wait
 * for it.
 */
export function openForReading(from: ReadContext, listAllId: AllId): VisibleList {
  const listId = getId(from.database, 'lists', listAllId)
  requireRight(from, listTarget(listId), 'getListEntries')
  return getVisibleList(from, listId)
}

/** For whoever has a part in the list: nobody else makes the server hold one. */
export async function prepareList(from: ReadContext, listAllId: AllId): Promise<number> {
  const listId = getId(from.database, 'lists', listAllId)
  await readListAhead(from, listId)
  return listId
}

export async function readListAhead(from: ReadContext, listId: number): Promise<void> {
  if (findRight(from, listTarget(listId))) await heldLists(from.database).prepare(listId)
}

/**
 * Adding or moving an entry walks through the list, and a write can't pause. So it is read ahead, once somebody who may
 * write looks at it.
 */
export function expectWrites(from: ReadContext, listId: number): void {
  if (permits(findRight(from, listTarget(listId)), 'updateListEntries'))
    prepareList(from, listId).catch(error => log('Reading a list ahead', error))
}
