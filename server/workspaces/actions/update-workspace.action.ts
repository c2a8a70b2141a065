import { placeFields } from '#contract/place-values'
import { neededRights } from '#contract/rights'
import { givenValues } from '#shared/places/fields'
import { defineAction } from '../../action'
import { changeWorkspace } from '../../lists/changing'
import { getRecord } from '../../lists/records'
import { requireRight, workspaceTarget } from '../../rights/rights'

export default defineAction('UPDATE_WORKSPACE', ({ identifiers: { id }, payload, ...call }) => {
  requireRight(call, workspaceTarget(id), neededRights.UPDATE_WORKSPACE)
  return changeWorkspace(call, id, givenValues(placeFields, payload, getRecord(call.database, 'workspaces', id)))
})
