import { defineAction } from '../../action'
import { automations, checkSteps } from '../automations'

export default defineAction('CREATE_AUTOMATION', call => {
  const { database, user, now, identifiers, payload } = call
  const { organizationId, uuid } = identifiers
  const { name, description, active = true } = payload
  const steps = checkSteps(call, organizationId, payload)
  const own = { consecutiveErrorCount: 0, created_by: user.id, stepsBy: user.id, created_at: now, updated_at: now }
  const after = automations.add(database, { uuid, organizationId, name, description, active, ...steps, ...own })
  return { result: after, changes: [{ resource: 'AUTOMATION', after }] }
})
