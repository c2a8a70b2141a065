import { elementcategoriesByName, type FieldTypeName } from '#shared/elements/element-categories'
import { TavrikError } from '#shared/errors/errors'
import { createUUID } from '#shared/utils/random'
import { viewTypes } from '#shared/views/view-types'
import { getElementFor, readElements } from '../../elements/elements'
import { getVisibleList } from '../../entries/visible-list'
import { checkNewList } from '../../exchange/import-csv'
import { findMadeLists, listOf, workspaceOf } from '../../lists/changing'
import { listTarget, type ReadContext, requireRight, workspaceTarget } from '../../rights/rights'
import { defineRoutes } from '../../routes'
import { translatorFor } from '../../texts'
import { calendarSync } from './calendar-sync.service'
import { chooseCalendar, connect, disconnect, findConnectedLists } from './connect'
import { describeFailure, openGoogleCalendar } from './google-calendar'
import { getGrant } from './grants'

function requireField(from: ReadContext, listId: number, id: number, type: FieldTypeName): number {
  const { elementcategory } = getElementFor(from, 'getListElements', listId, id)
  if (elementcategory !== elementcategoriesByName[type].id)
    throw new TavrikError('API_VALIDATION_FAILED', `This is no field of the type ${type}`)
  return id
}

export default defineRoutes({
  async 'GET connections/:provider/calendars'({ runtime, database, user, path, query }) {
    if (path.provider !== 'google') throw new TavrikError('NOT_FOUND')
    const { refreshToken } = query
    const google = openGoogleCalendar(runtime, getGrant(database, user.id, refreshToken))
    const { profileName, calendars } = await google.readCalendars().catch(error => {
      throw describeFailure(error)
    })
    const connected = findConnectedLists(database)
    return {
      provider: 'google',
      refreshToken,
      profile: { id: profileName, name: profileName },
      calendars: calendars.map(calendar => ({ ...calendar, connectedListUUID: connected.get(calendar.id) })),
    }
  },

  async 'POST lists/:listAllId/connections/calendar'(call) {
    const { runtime, user, body, write } = call
    const { id } = listOf(call)
    const check = () => {
      requireRight(call, listTarget(id), 'updateList')
      // Who sees a part of the entries only would remove none, but add others twice.
      getVisibleList(call, id)
      return {
        titleElementId: requireField(call, id, body.titleElementId, 'Textfield'),
        dateElementId: requireField(call, id, body.dateElementId, 'Date'),
        descriptionElementId:
          body.descriptionElementId == null ? null : requireField(call, id, body.descriptionElementId, 'Textfield'),
      }
    }
    check()
    const chosen = await chooseCalendar(runtime, user, body)
    const list = await write(({ now }) => connect({ ...call, now }, id, chosen, check()))
    calendarSync(runtime).begin()
    return list
  },

  /** A new list, with a field for the dates. It fills behind the answer. */
  async 'POST workspaces/:workspaceAllId/connections/calendar'(call) {
    const { runtime, database, user, body, write } = call
    const translate = translatorFor(user)
    const { id: workspaceId } = workspaceOf(call)
    requireRight(call, workspaceTarget(workspaceId), 'createListsInWorkspace')
    const { name, uuid = createUUID() } = checkNewList(
      { name: body.calendarName ?? translate('VIEW_MODI.CALENDAR'), ...pickNameAndUuid(body.listPrototype) },
      workspaceId,
    )
    // The answer to an earlier attempt got lost.
    const [made] = findMadeLists(call, [{ uuid }])
    if (made) return made
    const chosen = await chooseCalendar(runtime, user, body)
    const list = await write(({ act, now }) => {
      const { id } = act('CREATE_LIST', {}, { name, uuid, workspaceId, defaultViewModus: viewTypes.CALENDAR })
      act(
        'CREATE_LIST_ELEMENT',
        { listId: id, uuid: createUUID() },
        {
          name: translate('FIRST_FIELDS.DATE'),
          elementcategory: elementcategoriesByName.Date.id,
        },
      )
      const elements = readElements(database, id)
      const find = (type: FieldTypeName, isPrimary: boolean) =>
        elements.find(
          element => element.elementcategory === elementcategoriesByName[type].id && element.isPrimary === isPrimary,
        )?.id as number
      return connect({ ...call, now }, id as number, chosen, {
        titleElementId: find('Textfield', true),
        dateElementId: find('Date', false),
        descriptionElementId: find('Textfield', false),
      })
    })
    calendarSync(runtime).begin()
    return list
  },

  'DELETE lists/:listAllId/connections/calendar'(call) {
    const { id } = listOf(call)
    return call.write(({ now }) => {
      requireRight(call, listTarget(id), 'updateList')
      return disconnect({ ...call, now }, id)
    })
  },
})

const pickNameAndUuid = (given: unknown): object => {
  const { name, uuid } = (given ?? {}) as { name?: unknown; uuid?: unknown }
  return { ...(name !== undefined && { name }), ...(uuid !== undefined && { uuid }) }
}
