import { placeFields } from '#contract/place-values'
import { neededRights } from '#contract/rights'
import { givenValues } from '#shared/places/fields'
import { defineAction } from '../../action'
import { changeWorkspace } from '../../lists/changing'
import { getRecord } from '../../lists/records'
import { withReplacedName } from '../../lists/replaced-name'
import { requireRight, workspaceTarget } from '../../rights/rights'

export default defineAction('UPDATE_WORKSPACE', ({ identifiers: { id }, payload, ...call }) => {
  requireRight(call, workspaceTarget(id), neededRights.UPDATE_WORKSPACE)
  const before = getRecord(call.database, 'workspaces', id)
  const change = changeWorkspace(call, id, givenValues(placeFields, payload, before))
  return withReplacedName(payload, before, change)
})
