import { pick } from 'es-toolkit'
import type { AllId } from '#contract/define'
import { elementKeys } from '#contract/elements'
import { hasFormula, isPaired } from '#shared/elements/elements'
import { TavrikError } from '#shared/errors/errors'
import { seesElement } from '#shared/lists/sees-element'
import { createUUID } from '#shared/utils/random'
import { getId } from '../lists/records'
import { mayAuthorRefer } from '../rights/referring'
import { findRight, listTarget, permits, type ReadContext, requireRight } from '../rights/rights'
import { defineRoutes } from '../routes'
import { readColumnOrders } from './column-orders'
import { showColumnOrder } from './column-sight'
import { getElementFor, readArchivedElements, readSeenElements } from './elements'
import { findGap, readFormula } from './formulas'

type InList = ReadContext & { path: { listAllId: AllId } }
type OfElement = InList & { path: { elementAllId: AllId } }

const listIdOf = ({ database, path }: InList) => getId(database, 'lists', path.listAllId)
const elementOf = (call: OfElement) => getElementFor(call, 'getListElements', listIdOf(call), call.path.elementAllId)
const identifiersOf = (call: OfElement) => pick(elementOf(call), ['listId', 'uuid'])

/** Most writes answer with all fields of the list. */
async function thenAll(call: InList, write: Promise<unknown>) {
  await write
  return readSeenElements(call, listIdOf(call))
}

export default defineRoutes({
  'GET lists/:listAllId/elements': call => readSeenElements(call, listIdOf(call)),
  'POST multiple-lists/elements'({ body, ...from }) {
    const isOpen = (listId: number) => permits(findRight(from, listTarget(listId)), 'getListElements')
    return Object.fromEntries(
      (body.listIds as number[]).filter(isOpen).map(listId => [listId, readSeenElements(from, listId)]),
    )
  },
  'GET lists/:listAllId/deprecated-elements'(call) {
    const right = requireRight(call, listTarget(listIdOf(call)), 'getDeprecatedListElements')
    return readArchivedElements(call.database, listIdOf(call)).filter(element => seesElement(right, element))
  },
  'GET lists/:listAllId/elements/:elementAllId/reach'(call) {
    const element = elementOf(call)
    return {
      isLost: isPaired(element) && !mayAuthorRefer(call.database, element),
      mayAdopt: hasFormula(element) && !findGap(call.database, readFormula(call.database, element), call),
    }
  },
  'POST lists/:listAllId/elements'(call) {
    const [element, ...others] = Array.isArray(call.body) ? call.body : []
    if (!element || others.length) throw new TavrikError('API_VALIDATION_FAILED', 'Fields are made one by one')
    const values = pick(element, [...elementKeys, 'elementcategory', 'resourceRole'])
    return thenAll(call, call.act('CREATE_LIST_ELEMENT', { listId: listIdOf(call), uuid: element.uuid }, values))
  },
  'POST lists/:listAllId/elements/:elementAllId/copy'(call) {
    const { listId, uuid: uuidOfElementToCopy } = elementOf(call)
    const { uuid = createUUID() } = call.body.newElementParams as { uuid?: string }
    return thenAll(call, call.act('COPY_LIST_ELEMENT', { listId, uuid }, { ...call.body, uuidOfElementToCopy }))
  },
  'PUT lists/:listAllId/elements/sort': call => call.act('SORT_LIST_ELEMENT', { listId: listIdOf(call) }, call.body),
  async 'PUT lists/:listAllId/elements/:elementAllId'(call) {
    const { uuid, replacedName } = await call.act('UPDATE_LIST_ELEMENT', identifiersOf(call), call.body)
    const all = readSeenElements(call, listIdOf(call))
    return replacedName === undefined ? all : all.map(each => (each.uuid === uuid ? { ...each, replacedName } : each))
  },
  'PUT lists/:listAllId/mind-maps/:elementAllId': call =>
    thenAll(call, call.act('UPDATE_MINDMAP', identifiersOf(call), call.body)),
  'PUT lists/:listAllId/elements/:elementAllId/migrate': call =>
    call.act('MIGRATE_LIST_ELEMENT', identifiersOf(call), call.body),
  'DELETE lists/:listAllId/elements/:elementAllId': call =>
    call.act('DEPRECATE_LIST_ELEMENT', identifiersOf(call), call.query),
  'PUT lists/:listAllId/elements/:elementAllId/restore': call =>
    call.act('RESTORE_LIST_ELEMENT', identifiersOf(call), call.query),
  async 'DELETE lists/:listAllId/deprecated-elements/:elementAllId'(call) {
    // A uuid is not looked up here: when the request comes again, the field is gone.
    const { elementAllId } = call.path
    await call.act(
      'DELETE_LIST_ELEMENT',
      { listId: listIdOf(call), uuid: typeof elementAllId === 'string' ? elementAllId : elementOf(call).uuid },
      {},
    )
  },

  async 'PUT lists/:listAllId/elements/:elementAllId/kanbanSort'(call) {
    const { listId, id } = elementOf(call)
    return (await call.act('SORT_CATEGORIES', { listId, elementId: id }, call.body)).sortedCategoryIds
  },
  async 'DELETE lists/:listAllId/elements/:elementAllId/categories-sort-order-combination'(call) {
    const { listId, id } = elementOf(call)
    const column = { listId, elementId: id }
    return (await call.act('DELETE_CATEGORIES_COMBINATION', column, call.query)).sortedCategoryIds
  },
  'POST lists/:listAllId/category-sort-orders'(call) {
    const seen = readSeenElements(call, listIdOf(call))
    return readColumnOrders(call.database, listIdOf(call))
      .filter(({ elementId }) => seen.some(({ id }) => id === elementId))
      .map(order => showColumnOrder(call, order))
  },
})
