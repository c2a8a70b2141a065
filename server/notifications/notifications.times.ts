import { idsOf } from '../accesses/records'
import { defineTimes, stampOf } from '../lists/times'
import { findRight, listTarget } from '../rights/rights'
import { openInbox } from './inbox'

/** Nobody's other records tell a device that it may no longer read a public list. */
const findPublicLists = `SELECT resourceId AS id FROM accesses WHERE resourceType = 'List' AND provider = 'public'
  AND resourceId IN (SELECT listId FROM notifications WHERE receiverId = ?) ORDER BY resourceId`

export default defineTimes({
  person({ database, caller, user }) {
    // One that was taken back leaves nothing but a smaller number.
    const last = database
      .prepare('SELECT MAX(updated_at) AS time, COUNT(*) AS count FROM notifications WHERE receiverId = ?')
      .get(user.id)
    const open = idsOf(database, findPublicLists, user.id).map(id => {
      const { roleId, restrictionsId } = findRight({ database, caller }, listTarget(id)) ?? {}
      return [id, roleId, restrictionsId]
    })
    // Which ones are new changes with rights too, and no time tells that.
    return { notifications: stampOf([last, openInbox({ database, caller }).readNew(), open]) }
  },
})
