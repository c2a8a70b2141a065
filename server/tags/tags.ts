/** A person's tags, and the entries on which he has put them. */
import type { TagAssignment, UserTag } from '#contract/tags'
import { table } from '../core/table'
import type { Database } from '../runtime'

export const userTags = table<UserTag>('userTags', { truths: ['isPrimary'] })
export const tagAssignments = table<TagAssignment>('userTagAssignments', { objects: ['tagIds'] })

/** Those that are not deleted, in their order. */
export const readTags = (database: Database, userId: number): UserTag[] =>
  userTags.findAll(database, 'userId = ? AND deprecated_at IS NULL ORDER BY sortOrder, id', userId)

/** What filters with a term on tags need. A guest has none. */
export function readTagAssignments(database: Database, userId: number | undefined, listId?: number): TagAssignment[] {
  if (userId === undefined) return []
  return tagAssignments.findAll(database, 'userId = ?1 AND (?2 IS NULL OR listId = ?2) ORDER BY id', userId, listId ?? null)
}

/** Another text whenever the person's assignments are other than before: for results that are kept. */
export function findTaggingStamp(database: Database, userId: number | undefined): string {
  const { count, time } = database.prepare('SELECT COUNT(*) AS count, MAX(updated_at) AS time FROM userTagAssignments WHERE userId = ?').get(userId ?? 0) as {
    count: number
    time: string | null
  }
  return `${count} ${time}`
}
