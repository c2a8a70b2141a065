import { neededRights } from '#contract/rights'
import { defineAction } from '../../action'
import { endGroup, openGroup } from '../groups'

export default defineAction('DELETE_GROUP', call => endGroup(call, openGroup(call, neededRights.DELETE_GROUP)))
