/**
 * Entries that people make first and name afterwards, such as ideas on a map. For rules they are created with their first
 * value: by then there is a title to work with, and nobody hears of an idea that was dropped.
 */
import type { BegunEntry } from '#shared/entries/begun-entry'
import { idsOf } from '../accesses/records'
import type { Cause } from '../consequences'
import { remembered } from '../core/remembered'
import type { Database } from '../runtime'

const readAll = remembered(
  ['begunEntries'],
  (database, _: 'all') => new Set(idsOf(database, 'SELECT entryId AS id FROM begunEntries')),
)
export const isBegun = (database: Database, entryId: number): boolean => readAll(database, 'all').has(entryId)

export const noteBegun = (database: Database, entryId: number): void =>
  void database.prepare('INSERT INTO begunEntries VALUES (?)').run(entryId)
export const forgetBegun = (database: Database, entryId: number): void =>
  void database.prepare('DELETE FROM begunEntries WHERE entryId = ?').run(entryId)

/** Whether whoever made it is about to type its title. */
export function awaitsTitle(cause: Cause | undefined): boolean {
  const { subentry, ...own } = (cause?.payload ?? {}) as BegunEntry & { subentry?: BegunEntry }
  return (cause?.action === 'CREATE_SUBENTRY' ? subentry : own)?.awaitsTitle === true
}
