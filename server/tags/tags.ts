/** A person's tags, and the entries on which they have put them. */
import type { TagAssignment, UserTag } from '#contract/tags'
import type { User } from '#contract/users'
import { TavrikError } from '#shared/errors/errors'
import { createUUID } from '#shared/utils/random'
import type { ResourceChange } from '../action'
import { table } from '../core/table'
import type { Database } from '../runtime'
import { translatorFor } from '../texts'

export interface TagContext {
  database: Database
  user: User
  now: string
}

const primaryColor = '#f7c546'
/** Each change goes through all of them, and each device has them. */
const maxTags = 500

export const userTags = table<UserTag>('userTags', { truths: ['isPrimary'] })
export const tagAssignments = table<TagAssignment>('userTagAssignments', { objects: ['tagIds'] })

/** Those that are not deleted, in their order. */
export const readTags = (database: Database, userId: number): UserTag[] =>
  userTags.findAll(database, 'userId = ? AND deprecated_at IS NULL ORDER BY sortOrder, id', userId)

/** What filters with a term on tags need. A guest has none. */
export function readTagAssignments(database: Database, userId: number | undefined, listId?: number): TagAssignment[] {
  if (userId === undefined) return []
  return tagAssignments.findAll(
    database,
    'userId = ?1 AND (?2 IS NULL OR listId = ?2) ORDER BY id',
    userId,
    listId ?? null,
  )
}

/** Another text whenever the person's assignments are other than before: for results that are kept. */
export function findTaggingStamp(database: Database, userId: number | undefined): string {
  const { count, time } = database
    .prepare('SELECT COUNT(*) AS count, MAX(updated_at) AS time FROM userTagAssignments WHERE userId = ?')
    .get(userId ?? 0) as {
    count: number
    time: string | null
  }
  return `${count} ${time}`
}

/** Behind the others. */
export function addTag(
  { database, user, now }: TagContext,
  tag: Pick<UserTag, 'name' | 'colorHex'> & Partial<UserTag>,
): UserTag {
  const { uuid = createUUID(), name, colorHex, isPrimary = false } = tag
  const others = readTags(database, user.id)
  if (others.length >= maxTags) throw new TavrikError('API_LIMIT_EXCEEDED', `One person has at most ${maxTags} tags`)
  const sortOrder = tag.sortOrder ?? Math.max(0, ...others.map(other => other.sortOrder ?? 0)) + 1
  return userTags.add(database, {
    uuid,
    userId: user.id,
    name,
    colorHex,
    sortOrder,
    isPrimary,
    created_at: now,
    updated_at: now,
  })
}

/** What `write` does to a person's tags, as a change. Before their first one they get the primary tag. */
export function changeTags<T>(tagging: TagContext, write: () => T): { result: T; changes: ResourceChange[] } {
  const { database, user } = tagging
  const readAll = () => userTags.findAll(database, 'userId = ?', user.id)
  const before = readAll()
  if (!before.length) {
    addTag(tagging, {
      name: translatorFor(user)('FIRST_TAG'),
      colorHex: primaryColor,
      isPrimary: true,
    })
  }
  return { result: write(), changes: [{ resource: 'USER_TAGS', before, after: readAll() }] }
}
