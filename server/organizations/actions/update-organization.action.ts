import { pick } from 'es-toolkit'
import { defineAction } from '../../action'
import { changeOrganization } from '../organizations'

export default defineAction('UPDATE_ORGANIZATION', call => {
  const values = pick(call.payload, ['description', 'iconClassNames', 'iconColor', 'iconBackgroundColor'])
  return changeOrganization(call, call.identifiers.id, { ...values, name: call.payload.name?.trim() })
})
