import { pick } from 'es-toolkit'
import type { AllId, PayloadOf } from '#contract/define'
import type { ListElement } from '#contract/lists'
import { TavrikError } from '#shared/errors'
import { getId } from '../lists/records'
import { seesElement } from '../lists/restrictions'
import { type From, listPlace, requireRight } from '../lists/rights'
import { defineRoutes } from '../routes'
import { getElement, readArchivedElements, readElements } from './elements'

/** The fields as this person sees them. */
function readSeenElements(from: From, listId: number): ListElement[] {
  const right = requireRight(from, listPlace(listId), 'getListElements')
  return readElements(from.database, listId).filter(element => seesElement(right, element))
}

const uuidOf = ({ database }: From, listId: number, allId: AllId) => getElement(database, listId, allId).uuid

const elementKeys = ['name', 'description', 'businessData', 'elementData', 'formulaData', 'elementcategory', 'resourceRole'] as const

export default defineRoutes({
  'GET lists/:listAllId/elements': call => readSeenElements(call, getId(call.database, 'lists', call.path.listAllId)),
  'GET lists/:listAllId/deprecated-elements'(call) {
    const listId = getId(call.database, 'lists', call.path.listAllId)
    requireRight(call, listPlace(listId), 'getDeprecatedListElements')
    return readArchivedElements(call.database, listId)
  },
  async 'POST lists/:listAllId/elements'({ act, body, ...call }) {
    const listId = getId(call.database, 'lists', call.path.listAllId)
    const [element, ...others] = body
    if (!element || others.length) throw new TavrikError('API_VALIDATION_FAILED', 'Fields are made one by one')
    await act('CREATE_LIST_ELEMENT', { listId, uuid: element.uuid }, pick(element, elementKeys) as PayloadOf<'CREATE_LIST_ELEMENT'>)
    return readSeenElements(call, listId)
  },
  'PUT lists/:listAllId/elements/sort': ({ act, database, path, body }) => act('SORT_LIST_ELEMENT', { listId: getId(database, 'lists', path.listAllId) }, body),
  async 'PUT lists/:listAllId/elements/:elementAllId'({ act, body, ...call }) {
    const listId = getId(call.database, 'lists', call.path.listAllId)
    await act('UPDATE_LIST_ELEMENT', { listId, uuid: uuidOf(call, listId, call.path.elementAllId) }, body)
    return readSeenElements(call, listId)
  },
  'DELETE lists/:listAllId/elements/:elementAllId'({ act, ...call }) {
    const listId = getId(call.database, 'lists', call.path.listAllId)
    return act('DEPRECATE_LIST_ELEMENT', { listId, uuid: uuidOf(call, listId, call.path.elementAllId) }, {})
  },
  'PUT lists/:listAllId/elements/:elementAllId/restore'({ act, ...call }) {
    const listId = getId(call.database, 'lists', call.path.listAllId)
    return act('RESTORE_LIST_ELEMENT', { listId, uuid: uuidOf(call, listId, call.path.elementAllId) }, {})
  },
  /** Nobody has moved a column yet. */
  'POST lists/:listAllId/category-sort-orders': () => [],
})
