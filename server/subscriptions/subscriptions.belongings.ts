import type { ResourceChange } from '../action'
import { type BelongingContext, defineBelongings, type Successor } from '../belongings/define-belongings'
import { follow, subscriptions, unfollow } from './subscriptions'

/** `leave`: they need no longer hear of the other one. */
function followOn(what: BelongingContext, { original, copy }: Successor, leave = false): ResourceChange[] {
  const { database } = what
  const followers = subscriptions.findAll(database, 'listEntryId = ?', original.id as number)
  return followers.flatMap(({ userId, listId, listEntryId }) => {
    if (!what.sees(userId, copy)) return []
    const left = leave ? unfollow(database, userId, { listId, listEntryId }).changes : []
    return [...left, ...follow(what, userId, { listId: copy.listId, listEntryId: copy.id as number }).changes]
  })
}

function leadUnfollowed({ database }: BelongingContext, { original, copy }: Successor): void {
  database
    .prepare(
      `INSERT OR REPLACE INTO unfollowedEntries (listEntryId, userId, unfollowed_at)
        SELECT ?, userId, unfollowed_at FROM unfollowedEntries WHERE listEntryId = ?`,
    )
    .run(copy.id as number, original.id as number)
}

export default defineBelongings({
  tables: ['subscriptions', 'unfollowedEntries'],
  entry: {
    moved: (what, successors) =>
      successors.flatMap(each => {
        leadUnfollowed(what, each)
        return followOn(what, each, true)
      }),
    copied: 'stays',
    repeated: (what, successors) => successors.flatMap(each => followOn(what, each)),
    archived: 'follows',
    restored: 'follows',
    deleted: 'follows',
  },
  list: { copied: 'stays', moved: 'follows', changedOrganization: 'follows', deleted: 'follows' },
  folder: 'none',
})
