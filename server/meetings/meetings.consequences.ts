import { placeOf } from '../activities/records'
import { defineConsequences } from '../consequences'
import { findUserIds } from '../rights/rights'

export default defineConsequences({
  tell({ database, changes, tell }) {
    for (const { resource, after } of changes)
      if (resource === 'MEETING' && after)
        for (const id of findUserIds(database, placeOf(after)))
          tell.user(id, { messagetype: 'sync', modelName: 'meetings' })
  },
})
