/** The ways into a list for whoever reads it. */
import type { AllId } from '#contract/define'
import { getId } from '../lists/records'
import { type From, findRight, listPlace, permits, requireRight } from '../lists/rights'
import { log } from '../log'
import { heldLists } from './held-lists'
import { getSight, type Sight } from './sight'

/** For looking up entries. Whoever walks through all of them prepares the list first, so that nobody else has to wait for it. */
export function openForReading(from: From, listAllId: AllId): Sight {
  const listId = getId(from.database, 'lists', listAllId)
  requireRight(from, listPlace(listId), 'getListEntries')
  return getSight(from, listId)
}

/** For whoever has a part in the list: nobody else makes the server hold one. */
export async function prepareList(from: From, listAllId: AllId): Promise<number> {
  const listId = getId(from.database, 'lists', listAllId)
  if (findRight(from, listPlace(listId))) await heldLists(from.database).prepare(listId)
  return listId
}

/** Adding or moving an entry walks through the list, and a write can't pause. So it is read ahead, once somebody who may write looks at it. */
export function expectWrites(from: From, listId: number): void {
  if (permits(findRight(from, listPlace(listId)), 'updateListEntries')) prepareList(from, listId).catch(error => log('Reading a list ahead', error))
}
