import { defineAction } from '../../action'
import { openGroup, takeOutSubgroup } from '../groups'

export default defineAction('REMOVE_GROUP_SUBGROUP', call =>
  takeOutSubgroup(call, openGroup(call, 'updateOrganizationGroupMemberships'), call.payload.subgroupId),
)
