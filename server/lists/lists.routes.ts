import { pick } from 'es-toolkit'
import type { AllId, PayloadOf } from '#contract/define'
import type { ListElement } from '#contract/lists'
import { TavrikError } from '#shared/errors'
import { defineRoutes } from '../routes'
import { getElement, readArchivedElements, readElements } from './elements'
import { getId, getRecord } from './records'
import { seesElement } from './restrictions'
import { type From, listPlace, requireRight, workspacePlace } from './rights'
import { readSeenLists, readWorkspacesWithLists } from './workspaces'

/** The fields as this person sees them. */
function readSeenElements(from: From, listId: number): ListElement[] {
  const right = requireRight(from, listPlace(listId), 'getListElements')
  return readElements(from.database, listId).filter(element => seesElement(right, element))
}

const uuidOf = ({ database }: From, listId: number, allId: AllId) => getElement(database, listId, allId).uuid

const elementKeys = ['name', 'description', 'businessData', 'elementData', 'formulaData', 'elementcategory', 'resourceRole'] as const

export default defineRoutes({
  'GET users/me/workspacesWithLists': ({ database, user }) => readWorkspacesWithLists(database, user.id),
  'POST workspaces': ({ act, body }) => act('CREATE_WORKSPACE', {}, body),
  'GET workspaces/:workspaceAllId'(call) {
    const id = getId(call.database, 'workspaces', call.path.workspaceAllId)
    requireRight(call, workspacePlace(id), 'getWorkspace')
    return getRecord(call.database, 'workspaces', id)
  },
  'GET workspaces/:workspaceAllId/lists'({ database, path, user }) {
    const id = getId(database, 'workspaces', path.workspaceAllId)
    return readSeenLists(database, user.id).filter(({ workspaceId }) => workspaceId === id)
  },
  'POST workspaces/:workspaceAllId/lists': ({ act, database, path, body }) =>
    act('CREATE_LIST', {}, { ...body, workspaceId: getId(database, 'workspaces', path.workspaceAllId) }),

  'GET lists/:listAllId'(call) {
    const id = getId(call.database, 'lists', call.path.listAllId)
    requireRight(call, listPlace(id), 'getList')
    return getRecord(call.database, 'lists', id)
  },
  'PUT lists/:listAllId': ({ act, database, path, body }) => act('UPDATE_LIST', { id: getId(database, 'lists', path.listAllId) }, body),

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
