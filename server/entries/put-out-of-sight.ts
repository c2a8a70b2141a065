/**
 * Whoever sees only some entries can change one so that it is none of these, as with handing it over. It stays within their
 * reach until somebody else changes it: so they can take that back, and nothing is lost that they do with it right after.
 */
import type { ListEntry } from '#contract/entries'
import type { ReadContext, Right } from '../rights/rights'

export function hasMovedOutOfReadScope(
  { database, caller }: ReadContext,
  { restrictionsId }: Pick<Right, 'restrictionsId'>,
  { listId, uuid, updated_at }: ListEntry,
): boolean {
  if (!restrictionsId || !caller.user) return false
  return Boolean(
    database
      .prepare(
        'SELECT 1 FROM deletedEntries WHERE listId = ? AND deleted_at = ? AND uuid = ? AND restrictionsId = ? AND userId = ?',
      )
      .get(listId, updated_at, uuid, restrictionsId, caller.user.id),
  )
}
