import { defineAction } from '../../action'
import { groupChanged, openGroup } from '../groups'

export default defineAction('UPDATE_GROUP', call => {
  const { name, description } = call.payload
  return groupChanged(call, openGroup(call, 'updateOrganizationGroups'), {
    name: name?.trim() || undefined,
    description,
  })
})
