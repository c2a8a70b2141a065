import { type List, listFields } from '#contract/lists'
import { givenValues } from '#shared/places/fields'
import { createUUID } from '#shared/utils/random'
import { defineAction } from '../../action'
import { addFirstElements } from '../add-first-elements'
import { addList } from '../add-list'
import { signIcalLink } from '../ical-feed'

export default defineAction('CREATE_LIST', ({ user, payload, ...call }) => {
  const { uuid = createUUID(), workspaceId, resourceType = 'database', visibility = 1 } = payload
  const ownerAppType = payload.ownerAppType as List['ownerAppType']
  const { result, changes } = addList(call, user.id, {
    ...givenValues(listFields, { ...payload, settings: signIcalLink(payload.settings, user.id) }),
    uuid,
    workspaceId,
    resourceType,
    visibility,
    ownerAppType,
  })
  return { result, changes: [...changes, ...addFirstElements(call, result, user.settings?.language).changes] }
})
