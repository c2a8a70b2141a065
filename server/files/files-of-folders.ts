import { isWorkspaceDocument } from '#shared/lists/resource-types'
import { findActivities } from '../activities/records'
import type { CopiedFolder, CopyingCall } from '../belongings/define-belongings'
import { getRecord } from '../lists/records'
import { makeFileCopier } from './copy'
import { readFilesOf } from './records'

/** Files that were laid into the folder itself. Those of its chat stay there, and those of a document go with its text. */
export function copyFilesOfFolder(call: CopyingCall, { sourceWorkspaceId, targetWorkspaceId }: CopiedFolder): [] {
  const { database } = call
  if (isWorkspaceDocument(getRecord(database, 'workspaces', sourceWorkspaceId))) return []
  const messages = findActivities(
    database,
    `workspaceId = ? AND listId IS NULL AND content LIKE '%"fileId"%'`,
    sourceWorkspaceId,
  )
  const said = new Set(messages.flatMap(({ enrichments = [] }) => enrichments.map(({ fileId }) => fileId)))
  const { copy } = makeFileCopier(call, { workspaceId: targetWorkspaceId }, {})
  for (const { id } of readFilesOf(database, 'workspaceId', sourceWorkspaceId)) if (!said.has(id)) copy(id)
  return []
}
