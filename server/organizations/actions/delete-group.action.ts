import { endAccess } from '../../accesses/accesses'
import { defineAction } from '../../action'
import { findRecords } from '../../lists/records'
import { groupChanged, openGroup, takeOutSubgroup } from '../groups'
import { findGroups } from '../records'

export default defineAction('DELETE_GROUP', call => {
  const { database, now } = call
  const group = openGroup(call, 'deleteOrganizationGroups')
  const left = findGroups(database, 'id IN (SELECT groupId FROM subgroups WHERE subgroupId = ?)', group.id).flatMap(
    outer => takeOutSubgroup(call, outer, group.id).changes,
  )
  const ended = findRecords(database, 'accesses', 'groupId = ? AND deprecated_at IS NULL', group.id).map(access =>
    endAccess(call, access),
  )
  for (const table of ['groupUsers', 'subgroups'])
    database.prepare(`DELETE FROM ${table} WHERE groupId = ?`).run(group.id)
  const { result, changes } = groupChanged(call, group, { deprecated_at: now })
  return { result, changes: [...changes, ...left, ...ended] }
})
