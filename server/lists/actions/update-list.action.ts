import { listFields } from '#contract/lists'
import { neededRights } from '#contract/rights'
import { givenValues } from '#shared/places/fields'
import { defineAction } from '../../action'
import { listTarget, requireRight } from '../../rights/rights'
import { changeList } from '../changing'
import { signIcalLink } from '../ical-feed'
import { getRecord } from '../records'
import { withReplacedName } from '../replaced-name'

export default defineAction('UPDATE_LIST', ({ identifiers: { id }, payload, ...call }) => {
  requireRight(call, listTarget(id), neededRights.UPDATE_LIST)
  const before = getRecord(call.database, 'lists', id)
  const settings = signIcalLink(payload.settings, call.user.id, before)
  const change = changeList(call, id, givenValues(listFields, { ...payload, settings }, before))
  return withReplacedName(payload, before, change)
})
