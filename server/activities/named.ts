/**
 * What the values of an address stand for. Rights are checked afterwards, and answer as these do for what is not there.
 */
import type { ActivityIdentifiers } from '#contract/activities'
import type { AllId } from '#contract/define'
import { TavrikError } from '#shared/errors/errors'
import type { Database } from '../runtime'
import { findActivity } from './records'

export function getEntryKeys(database: Database, listId: number, allId: AllId): { id: number; uuid: string } {
  const row = database
    .prepare('SELECT id, uuid FROM entries WHERE listId = ?1 AND (uuid = ?2 OR id = ?2 OR shortId = ?2)')
    .get(listId, allId)
  if (!row) throw new TavrikError('NOT_FOUND', 'There is no such entry')
  return row as { id: number; uuid: string }
}

export function getActivityIdentifiers(database: Database, allId: AllId): ActivityIdentifiers {
  const { uuid, listId, workspaceId } = findActivity(database, allId) ?? {}
  if (uuid && listId) return { uuid, listId }
  if (uuid && workspaceId) return { uuid, workspaceId }
  throw new TavrikError('NOT_FOUND', 'There is no such comment')
}
