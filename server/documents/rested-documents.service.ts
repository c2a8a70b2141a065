/**
 * Each update of a document holds what its writer typed, also what was deleted since: whoever is let in later could read it
 * there. Joined, they hold the text alone. That waits until people rest, so that no keystroke writes the whole text.
 */
import { defineWorker } from '../worker'
import { openDocuments } from './documents'

/** In milliseconds. */
export const whenRested = 30_000
const maxAtOnce = 100

export default defineWorker({
  about: 'Joining the updates of documents',
  next: ({ database }) =>
    (
      database
        .prepare(
          `SELECT workspaceId AS key, (SELECT MAX(written_at) FROM documentWriters WHERE workspaceId = documentUpdates.workspaceId) AS written_at
          FROM documentUpdates GROUP BY workspaceId HAVING COUNT(*) > 1 ORDER BY written_at LIMIT ?`,
        )
        .all(maxAtOnce) as { key: number; written_at: string | null }[]
    ).map(({ key, written_at }) => ({ key, at: written_at ? Date.parse(written_at) + whenRested : 0 })),
  work:
    async ({ key }, { runtime }) =>
    () =>
      openDocuments(runtime).join(key),
})
