/*
 * Keeps the members noted in ongoing meetings up to date, and tells the people of a place when a
 * meeting there begins or ends.
 */
import { placeOf } from '../activities/records'
import { defineConsequences } from '../consequences'
import { findUserIds } from '../rights/rights'
import { noteMembers } from './meetings'

const decideMembers: readonly string[] = ['ACCESS', 'GROUP', 'LIST', 'WORKSPACE']

export default defineConsequences({
  record({ database, changes }) {
    // Noted ids only add up, so requireOngoing still knows whoever loses access later.
    if (changes.some(({ resource }) => decideMembers.includes(resource))) noteMembers(database)
    return []
  },
  tell({ database, changes, tell }) {
    for (const { resource, after } of changes)
      if (resource === 'MEETING' && after)
        for (const id of findUserIds(database, placeOf(after)))
          tell.user(id, { messagetype: 'sync', modelName: 'meetings' })
  },
})
