import { neededRights } from '#contract/rights'
import { defineAction } from '../../action'
import { openGroup, takeOutOfGroup } from '../groups'

export default defineAction('REMOVE_GROUP_USER', call =>
  takeOutOfGroup(call, openGroup(call, neededRights.REMOVE_GROUP_USER), call.payload.userId),
)
