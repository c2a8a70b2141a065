/** The way into a list for whoever only reads it. */
import type { AllId } from '#contract/define'
import { getId } from '../lists/records'
import { type From, listPlace, requireRight } from '../lists/rights'
import { heldLists } from './held-lists'
import { getSight, type Sight } from './sight'

/** The list that somebody asks about. A long one is read in pieces, so that nobody else has to wait for it. */
export async function openForReading(from: From, listAllId: AllId): Promise<Sight> {
  const listId = getId(from.database, 'lists', listAllId)
  requireRight(from, listPlace(listId), 'getListEntries')
  await heldLists(from.database).prepare(listId)
  return getSight(from, listId)
}
