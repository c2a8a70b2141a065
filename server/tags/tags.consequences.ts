/** A person's other devices hear of his tags. */
import { defineConsequences } from '../consequences'

export default defineConsequences({
  tell({ changes, tell, user, now }) {
    if (!user) return
    for (const { resource, after } of changes) {
      if (resource === 'USER_TAG_ASSIGNMENTS' && after)
        tell.user(user.id, { messagetype: 'push', modelName: 'tagAssignments', data: [...after] })
      if (resource !== 'USER_TAGS') continue
      for (const data of after?.filter(({ updated_at }) => updated_at === now) ?? [])
        tell.user(user.id, { messagetype: 'push', modelName: 'tags', data })
    }
  },
})
