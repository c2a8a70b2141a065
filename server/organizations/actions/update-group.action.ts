import { baseOf } from '#contract/base'
import { neededRights } from '#contract/rights'
import { mergeValues } from '#shared/utils/merge'
import { defineAction } from '../../action'
import { withReplacedName } from '../../lists/replaced-name'
import { groupChanged, openGroup } from '../groups'

export default defineAction('UPDATE_GROUP', call => {
  const { name, description } = call.payload
  const before = openGroup(call, neededRights.UPDATE_GROUP)
  const values = mergeValues(before, { name: name?.trim() || undefined, description }, baseOf(call.payload))
  const change = groupChanged(call, before, values)
  return withReplacedName(call.payload, before, change)
})
