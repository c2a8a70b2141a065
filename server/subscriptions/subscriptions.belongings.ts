import type { Change } from '../action'
import { defineBelongings, type Following, type Successor } from '../belongings/define-belongings'
import { follow, subscriptions, unfollow } from './subscriptions'

function followOn(what: Following, { original, copy }: Successor): Change[] {
  const followers = subscriptions.findAll(what.database, 'listEntryId = ?', original.id as number)
  return followers.flatMap(({ userId }) =>
    what.sees(userId, copy)
      ? follow(what, userId, { listId: copy.listId, listEntryId: copy.id as number }).changes
      : [],
  )
}

export default defineBelongings({
  tables: ['subscriptions'],
  entry: {
    moved: (what, successors) =>
      successors.flatMap(each => {
        const { listId, id } = each.original
        const followed = followOn(what, each)
        const left = followed.flatMap(({ resource, after }) =>
          resource === 'SUBSCRIPTION' && after
            ? unfollow(what.database, after.userId, { listId, listEntryId: id as number }).changes
            : [],
        )
        return [...left, ...followed]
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
