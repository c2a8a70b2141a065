/** How administrators let the directory of their organization in. */
import { changeOrganization } from '../organizations/organizations'
import { organizationTarget, requireRight } from '../rights/rights'
import { type AnyCall, defineRoutes } from '../routes'
import { issueSecret, withdrawSecret } from './directory'

function open(call: AnyCall & { path: { organizationId: string | number } }): number {
  const id = Number(call.path.organizationId)
  requireRight(call, organizationTarget(id), 'updateOrganization')
  return id
}

export default defineRoutes({
  'PUT organizations/:organizationId/scim'(call) {
    const id = open(call)
    return call.write(({ now }) => changeOrganization({ ...call, now }, id, call.body))
  },
  'POST organizations/:organizationId/scim/secret'(call) {
    const id = open(call)
    return call.write(({ now }) => {
      const { changes } = changeOrganization({ ...call, now }, id, { scimSecretCreated_at: now })
      return { result: { secret: issueSecret(call.database, id) }, changes }
    })
  },
  'DELETE organizations/:organizationId/scim/secret'(call) {
    const id = open(call)
    return call.write(({ now }) => {
      withdrawSecret(call.database, id)
      const { changes } = changeOrganization({ ...call, now }, id, { scimSecretCreated_at: null })
      return { result: undefined, changes }
    })
  },
})
