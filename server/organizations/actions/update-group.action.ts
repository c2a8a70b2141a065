import { neededRights } from '#contract/rights'
import { defineAction } from '../../action'
import { withReplacedName } from '../../lists/replaced-name'
import { groupChanged, openGroup } from '../groups'

export default defineAction('UPDATE_GROUP', call => {
  const { name, description } = call.payload
  const before = openGroup(call, neededRights.UPDATE_GROUP)
  const change = groupChanged(call, before, { name: name?.trim() || undefined, description })
  return withReplacedName(call.payload, before, change)
})
