import { pick } from 'es-toolkit'
import { baseOf } from '#contract/base'
import { neededRights } from '#contract/rights'
import { mergeValues } from '#shared/utils/merge'
import { defineAction } from '../../action'
import { withReplacedName } from '../../lists/replaced-name'
import { organizationTarget, requireRight } from '../../rights/rights'
import { changeOrganization, readOrganization } from '../organizations'

export default defineAction('UPDATE_ORGANIZATION', call => {
  const { identifiers, payload } = call
  requireRight(call, organizationTarget(identifiers.id), neededRights.UPDATE_ORGANIZATION)
  const before = readOrganization(call, identifiers.id)
  const icon = pick(payload, ['iconClassNames', 'iconColor', 'iconBackgroundColor'])
  const given = { ...icon, description: payload.description, name: payload.name?.trim() }
  const change = changeOrganization(call, identifiers.id, mergeValues(before, given, baseOf(payload)))
  return withReplacedName(payload, before, change)
})
