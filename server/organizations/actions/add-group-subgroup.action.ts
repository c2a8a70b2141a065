import { neededRights } from '#contract/rights'
import { TavrikError } from '#shared/errors/errors'
import { findGroupIdsWithin } from '../../accesses/records'
import { defineAction } from '../../action'
import { getGroup, groupChanged, openGroup } from '../groups'

export default defineAction('ADD_GROUP_SUBGROUP', call => {
  const { database } = call
  const group = openGroup(call, neededRights.ADD_GROUP_SUBGROUP)
  const subgroup = getGroup(database, { id: call.payload.subgroupId, organizationId: group.organizationId })
  if (findGroupIdsWithin(database, [subgroup.id]).includes(group.id))
    throw new TavrikError('API_VALIDATION_FAILED', 'A group can not be within itself')
  database.prepare('INSERT OR IGNORE INTO subgroups VALUES (?, ?)').run(group.id, subgroup.id)
  return groupChanged(call, group)
})
