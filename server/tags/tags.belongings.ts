/** Stars and other tags that people have put on entries, each for themselves. */
import { createUUID } from '#shared/utils/random'
import type { ResourceChange } from '../action'
import { type BelongingContext, defineBelongings, type Successor } from '../belongings/define-belongings'
import { tagAssignments } from './tags'

function moveAlong(what: BelongingContext, { original, copy }: Successor): ResourceChange[] {
  const { database, now } = what
  return tagAssignments.findAll(database, 'listEntryId = ?', original.id as number).flatMap(before => {
    const { userId, tagIds } = before
    if (!userId || !tagIds.length || !what.sees(userId, copy)) return []
    const place = { listId: copy.listId, listEntryId: copy.id as number }
    const added = tagAssignments.add(database, {
      uuid: createUUID(),
      userId,
      tagIds,
      created_at: now,
      updated_at: now,
      ...place,
    })
    // Devices take one away by an assignment without tags.
    const left = tagAssignments.change(database, before.id as number, { tagIds: [], updated_at: now })
    return [{ resource: 'USER_TAG_ASSIGNMENTS', before: [before], after: [left, added] }]
  })
}

export default defineBelongings({
  tables: ['userTagAssignments'],
  entry: {
    moved: (what, successors) => successors.flatMap(each => moveAlong(what, each)),
    copied: 'stays',
    repeated: 'stays',
    archived: 'follows',
    restored: 'follows',
    deleted({ database }, entries) {
      const ids = JSON.stringify(entries.map(({ id }) => id))
      database.prepare('DELETE FROM userTagAssignments WHERE listEntryId IN (SELECT value FROM json_each(?))').run(ids)
      return []
    },
  },
  list: { copied: 'stays', moved: 'follows', changedOrganization: 'follows', deleted: 'follows' },
  folder: 'none',
})
