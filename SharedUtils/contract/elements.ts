/** What is done to the fields of a list, and to the order of the columns that their categories make. */
import { actions, integer, loaders, type PayloadOf, requests, resources, string, type } from '#contract/define'
import type { CategorySortOrder, ListElement } from '#contract/lists'
import { isName, name, optionalObject, optionalText } from '#contract/values'

export const elementResources = resources({
  LIST_ELEMENTS: { listId: integer },
  LIST_ELEMENT: { listId: integer, uuid: string },
  CATEGORY_SORT_ORDERS_PER_LIST: { listId: integer },
  CATEGORY_SORT_ORDER: { listId: integer, elementId: integer },
})

const elementFields = {
  name: { type: ['string', 'absent'], customCheck: isName },
  description: optionalText,
  businessData: optionalObject,
  /** Categories are merged by `uuid`; only `deprecated_at` takes one away. */
  elementData: optionalObject,
  formulaData: optionalObject,
} as const
const elementIdentifiers = { listId: integer, uuid: string } as const

export const elementActions = actions({
  CREATE_LIST_ELEMENT: {
    resource: 'LIST_ELEMENT',
    identifiers: elementIdentifiers,
    payload: { ...elementFields, name, elementcategory: integer, resourceRole: optionalText },
    result: type<ListElement>(),
  },
  UPDATE_LIST_ELEMENT: { resource: 'LIST_ELEMENT', identifiers: elementIdentifiers, payload: elementFields, result: type<ListElement>() },
  /** Numbers the fields anew. -1 as the anchor: the field comes first. */
  SORT_LIST_ELEMENT: {
    resource: 'LIST_ELEMENTS',
    identifiers: { listId: integer },
    payload: { toSortId: { type: 'number' }, beforeAnchorId: { type: 'number' } },
    result: type<ListElement[]>(),
  },
  DEPRECATE_LIST_ELEMENT: { resource: 'LIST_ELEMENT', identifiers: elementIdentifiers, payload: {}, result: type<ListElement[]>() },
  RESTORE_LIST_ELEMENT: { resource: 'LIST_ELEMENT', identifiers: elementIdentifiers, payload: {}, result: type<ListElement>() },
})

export const elementRequests = requests({
  /** Writes answer with all fields of the list, archived ones left out. */
  'GET lists/:listAllId/elements': { isOpenToGuests: true, answer: type<ListElement[]>() },
  'POST lists/:listAllId/elements': { anyBody: type<(PayloadOf<'CREATE_LIST_ELEMENT'> & { uuid: string })[]>(), answer: type<ListElement[]>() },
  'PUT lists/:listAllId/elements/sort': { body: elementActions.SORT_LIST_ELEMENT.payload, answer: type<ListElement[]>() },
  'PUT lists/:listAllId/elements/:elementAllId': { body: elementFields, answer: type<ListElement[]>() },
  'DELETE lists/:listAllId/elements/:elementAllId': { answer: type<ListElement[]>() },
  'PUT lists/:listAllId/elements/:elementAllId/restore': { answer: type<ListElement>() },
  'GET lists/:listAllId/deprecated-elements': { answer: type<ListElement[]>() },
  'POST lists/:listAllId/category-sort-orders': { body: {}, answer: type<CategorySortOrder[]>() },
})

export const elementLoaders = loaders({
  LIST_ELEMENTS: {
    load: { identifiers: { listId: integer }, result: type<ListElement[]>() },
    loadDeprecated: { identifiers: { listId: integer }, result: type<ListElement[]>() },
  },
  LIST_ELEMENT: { load: { identifiers: { listId: integer, uuid: string }, result: type<ListElement>() } },
})

declare module '#contract/define' {
  interface Resources {
    /** By uuid. */
    LIST_ELEMENTS: Readonly<Record<string, ListElement>>
    LIST_ELEMENT: ListElement
    CATEGORY_SORT_ORDERS_PER_LIST: readonly CategorySortOrder[]
    CATEGORY_SORT_ORDER: CategorySortOrder
  }
  interface ResourceIdentifiers extends ElementResources {}
  interface Actions extends ElementActions {}
  interface Requests extends ElementRequests {}
  interface LoaderAreas {
    elements: typeof elementLoaders
  }
}
type ElementResources = typeof elementResources
type ElementActions = typeof elementActions
type ElementRequests = typeof elementRequests
