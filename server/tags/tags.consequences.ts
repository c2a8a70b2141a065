/** A person's other devices hear of their tags. */
import type { ResourceChange } from '../action'
import { defineConsequences } from '../consequences'

export default defineConsequences({
  tell({ changes, tell, user, now }) {
    // Of all whose tags go along with an entry that somebody moves.
    for (const { resource, after } of changes)
      if (resource === 'USER_TAG_ASSIGNMENTS' && after?.[0]?.userId)
        tell.user(after[0].userId, { messagetype: 'push', modelName: 'tagAssignments', data: [...after] })
    if (!user) return
    // Each holds all tags: the last one has what all of them did.
    const last = changes.findLast(({ resource }) => resource === 'USER_TAGS') as
      | (ResourceChange & { resource: 'USER_TAGS' })
      | undefined
    for (const data of last?.after?.filter(({ updated_at }) => updated_at === now) ?? [])
      tell.user(user.id, { messagetype: 'push', modelName: 'tags', data })
  },
})
