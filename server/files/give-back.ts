/**
 * An earlier version took a file out of its list or folder when whoever had brought it led to it elsewhere within an hour.
 * Those that are still there go back. What was attached to something went there rightly, and belongs to that alone; so do
 * the pictures of documents.
 */
import { elementcategoriesByName } from '#shared/elements/element-categories'
import type { Database } from '../runtime'
import { holderParts } from './holder'

const { laid, waiting, own, enrichments } = holderParts
const attaching = [
  laid,
  waiting,
  own,
  enrichments,
  'imageId',
  'coverImageId',
  'imageLink',
  'fileId',
  'previewFileShortId',
]

/** Only addresses in texts name them, or have named them. One that somebody has deleted there stays deleted. */
const onlyLedTo = `
  SELECT id, homeListId AS listId, iif(homeListId IS NULL, homeWorkspaceId, NULL) AS workspaceId FROM files
  WHERE userId IS NOT NULL AND (homeListId IN (SELECT id FROM lists)
      OR homeListId IS NULL AND homeWorkspaceId IN (SELECT id FROM workspaces WHERE resourceType IS NOT 'document'))
    AND EXISTS (SELECT 1 FROM fileHolds WHERE fileId = files.id AND NOT isRefused)
    AND NOT EXISTS (SELECT 1 FROM fileHolds WHERE fileId = files.id AND (
      part IN (${attaching.map(part => `'${part}'`).join()})
      OR part IN (SELECT uuid FROM elements WHERE elementcategory = ${elementcategoriesByName.Files.id})
      OR isRefused AND (listId = homeListId OR workspaceId = homeWorkspaceId)))`
/** The history lists ids between commas and brackets: a file that an entry has held some time ago was attached to it. */
const wasAttached = `SELECT 1 FROM activities WHERE listId = ? AND content GLOB '*[[,]' || ? || '[],]*'`

export function giveBack(database: Database): void {
  const lay = database.prepare(
    `INSERT INTO fileHolds (fileId, holder, holderId, part, listId, workspaceId) VALUES (?, ?, ?, '${laid}', ?, ?)`,
  )
  const files = database.prepare(onlyLedTo).all() as {
    id: number
    listId: number | null
    workspaceId: number | null
  }[]
  for (const { id, listId, workspaceId } of files)
    if (!listId || !database.prepare(wasAttached).get(listId, id))
      lay.run(id, listId ? 'lists' : 'workspaces', listId ?? workspaceId, listId, workspaceId)

  // Pictures of texts on Home, which nothing held.
  database.exec(`INSERT OR IGNORE INTO fileHolds (fileId, holder, holderId, part)
    SELECT files.id, 'users', users.id, 'settings' FROM users JOIN files ON files.userId = users.id
    WHERE users.deprecated_at IS NULL AND instr(settings ->> 'projectsDashboardWidgets', '/api/v1/files/' || files.shortId)`)
  // Nobody sees these any more, and can open what they name.
  for (const table of ['listViews', 'workspaceViews', 'userViews', 'recurrenceRules'])
    database.exec(`UPDATE fileHolds SET released_at = strftime('%Y-%m-%dT%H:%M:%fZ', 'now')
      WHERE holder = '${table}' AND released_at IS NULL AND NOT isRefused
        AND holderId IN (SELECT id FROM ${table} WHERE deprecated_at IS NOT NULL)`)
}
