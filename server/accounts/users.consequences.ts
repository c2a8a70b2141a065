import { defineConsequences } from '../consequences'

export default defineConsequences({
  tell({ changes, tell }) {
    for (const { resource, after } of changes)
      if (resource === 'CURRENT_USER' && after) tell.user(after.id, { messagetype: 'sync', modelName: 'me' })
  },
})
