import { neededRights } from '#contract/rights'
import { TavrikError } from '#shared/errors/errors'
import { defineAction } from '../../action'
import { openGroup, putIntoGroup } from '../groups'
import { findMemberIds } from '../records'

export default defineAction('ADD_GROUP_USER', call => {
  const group = openGroup(call, neededRights.ADD_GROUP_USER)
  const { userId } = call.payload
  if (!findMemberIds(call.database, group.organizationId).includes(userId))
    throw new TavrikError('NOT_FOUND', 'The organization has no such member')
  return putIntoGroup(call, group, userId)
})
