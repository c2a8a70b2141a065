import { memoize, uniq } from 'es-toolkit'
import { typeNameOf } from '#shared/entries/rules'
import { readAccount } from '../accounts/people'
import type { ResourceChange } from '../action'
import {
  type BelongingContext,
  type CopiedList,
  type CopyingCall,
  defineBelongings,
  type Successor,
} from '../belongings/define-belongings'
import { heldLists } from '../entries/held-lists'
import { follow, followWhenAssigned, subscriptions, unfollow } from './subscriptions'

/** `leave`: they need no longer hear of the other one. */
function followOn(what: BelongingContext, { original, copy }: Successor, leave = false): ResourceChange[] {
  const { database } = what
  const followers = subscriptions.findAll(database, 'listEntryId = ?', original.id as number)
  return followers.flatMap(({ userId, listId, listEntryId }) => {
    if (!what.sees(userId, copy)) return []
    const left = leave ? unfollow(database, userId, { listId, listEntryId }).changes : []
    return [...left, ...follow(what, userId, { listId: copy.listId, listEntryId: copy.id }).changes]
  })
}

function leadUnfollowed({ database }: BelongingContext, { original, copy }: Successor): void {
  database
    .prepare(
      `INSERT OR REPLACE INTO unfollowedEntries (listEntryId, userId, unfollowed_at)
        SELECT ?, userId, unfollowed_at FROM unfollowedEntries WHERE listEntryId = ?`,
    )
    .run(copy.id, original.id)
}

/**
 * Nobody is told of each entry in a copied project, but whoever has a task there hears what is said about it, as soon as
 * they may see it.
 */
function followAssigned(
  { database, now }: CopyingCall,
  { targetListId: listId, elements }: CopiedList,
): ResourceChange[] {
  const fields = elements.flatMap(([, copy]) => (typeNameOf(copy) === 'Persons' ? copy.uuid : []))
  if (!fields.length) return []
  const findUser = memoize((id: number) => readAccount(database, id))
  const entries = [...heldLists(database).open(listId).values()].filter(({ deprecated_at }) => !deprecated_at)
  return entries.flatMap(entry =>
    uniq(fields.flatMap(uuid => entry[`${uuid}_persons`] ?? [])).flatMap(id => {
      const user = findUser(id)
      return user ? followWhenAssigned({ database, now }, user, { listId, listEntryId: entry.id }) : []
    }),
  )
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
  list: { copied: followAssigned, moved: 'follows', changedOrganization: 'follows', deleted: 'follows' },
  folder: 'none',
})
