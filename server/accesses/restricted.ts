import { remembered } from '../core/remembered'
import { listTarget } from '../rights/rights'
import type { Database } from '../runtime'
import { findAccesses, findReached, type StoredAccess } from './records'

/** Asked with every change of an entry. */
const findRestricting = remembered(['accesses'], (database, listId: number) =>
  findAccesses(database, listTarget(listId), 'entryRestrictions IS NOT NULL'),
)

/**
 * The accesses that show only some entries of a list, once for each person whom they reach: "me" in a filter is another
 * one for each.
 */
export const findRestrictedAccesses = (database: Database, listId: number): StoredAccess[] =>
  findRestricting(database, listId).flatMap(access =>
    access.groupId ? [...findReached(database, [access])].map(userId => ({ ...access, userId })) : [access],
  )
