import { neededRights } from '#contract/rights'
import { defineAction } from '../../action'
import { groupChanged, openGroup } from '../groups'

export default defineAction('UPDATE_GROUP', call => {
  const { name, description } = call.payload
  return groupChanged(call, openGroup(call, neededRights.UPDATE_GROUP), {
    name: name?.trim() || undefined,
    description,
  })
})
