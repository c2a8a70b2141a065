import { neededRights } from '#contract/rights'
import { defineAction } from '../../action'
import { organizationTarget, requireRight } from '../../rights/rights'
import { addGroup } from '../groups'

export default defineAction('CREATE_GROUP', call => {
  const { organizationId } = call.identifiers
  const { uuid, name, description } = call.payload
  requireRight(call, organizationTarget(organizationId), neededRights.CREATE_GROUP)
  return addGroup(call, organizationId, { uuid, name: name.trim(), description })
})
