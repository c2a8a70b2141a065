/** Whoever gains or loses an access hears of that. */
import { defineConsequences } from '../consequences'

export default defineConsequences({
  tell({ changes, tell }) {
    for (const change of changes) {
      const userId = change.resource === 'ACCESS' && (change.after ?? change.before)?.userId
      if (!userId) continue
      tell.user(userId, { messagetype: 'sync', modelName: 'accesses' })
      tell.user(userId, { messagetype: 'sync', modelName: 'workspaces' })
    }
  },
})
