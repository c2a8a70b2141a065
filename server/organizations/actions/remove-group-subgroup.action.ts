import { neededRights } from '#contract/rights'
import { defineAction } from '../../action'
import { openGroup, takeOutSubgroup } from '../groups'

export default defineAction('REMOVE_GROUP_SUBGROUP', call =>
  takeOutSubgroup(call, openGroup(call, neededRights.REMOVE_GROUP_SUBGROUP), call.payload.subgroupId),
)
