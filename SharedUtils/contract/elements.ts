/** What is done to the fields of a list, and to the order of the columns that their categories make. */
import { based } from '#contract/base'
import {
  actions,
  carries,
  integer,
  largeBody,
  loaders,
  type PayloadOf,
  requests,
  resources,
  string,
  type,
} from '#contract/define'
import type { CategorySortOrder, ListElement, Renamed } from '#contract/lists'
import { anyJson, ids, isName, name, optionalObject, optionalText, uuid } from '#contract/values'

import { isFormerMap } from '#shared/views/former-map'

export const elementResources = resources({
  LIST_ELEMENTS: { listId: integer },
  LIST_ELEMENT: { listId: integer, uuid },
  CATEGORY_SORT_ORDERS_PER_LIST: { listId: integer },
  CATEGORY_SORT_ORDER: { listId: integer, elementId: integer },
})

const elementFields = {
  name: { type: ['string', 'absent'], customCheck: isName },
  description: optionalText,
  businessData: optionalObject,
  /** Categories are merged by `uuid`; only `deprecated_at` takes one away. */
  elementData: optionalObject,
  formulaData: { ...optionalObject, serverWrites: ['userId', 'gap'] },
} as const
export const maxChangedSettings = 10_000
const changedFields = {
  ...elementFields,
  ...based,
  /**
   * The names of the settings that change, and what changes of the categories: the `uuid` of a new one, and such as
   * `<uuid>_name`. All others stay as they are stored. Absent: all are replaced.
   */
  changedSettings: { type: ['array', 'absent'], items: string, max: maxChangedSettings },
} as const
export const elementKeys = ['name', 'description', 'businessData', 'elementData', 'formulaData'] as const

/** A column of a board: the ids of the categories or people that its entries hold. */
const column = { ...ids, max: 1000 } as const

/** What a conversion makes of a field. The name stays unless another is given. */
export type NewElementPrototype = Partial<Pick<ListElement, (typeof elementKeys)[number]>> & { elementcategory: number }
/** How texts are read as dates: what stands first in 04/05/06, and whether a time follows. */
export interface MigrationParameters {
  dateFormat?: 'month' | 'day' | 'year'
  timeFormat?: string
}
export interface MigratedElement {
  elements: ListElement[]
  createdElement: ListElement
  /** What could not be read leaves the new field empty. Not there where all could be. */
  unread?: { count: number; examples: string[] }
}

const copying = { newElementParams: anyJson, copyEntryValues: { type: ['boolean', 'absent'] } } as const

export const elementActions = actions({
  CREATE_LIST_ELEMENT: {
    resource: 'LIST_ELEMENT',
    payload: { ...elementFields, name, elementcategory: integer, resourceRole: optionalText },
    result: type<ListElement>(),
  },
  UPDATE_LIST_ELEMENT: { resource: 'LIST_ELEMENT', payload: changedFields, result: type<ListElement & Renamed>() },
  /** Names the copy. `newElementParams` may hold its `name` and `description`. */
  COPY_LIST_ELEMENT: {
    resource: 'LIST_ELEMENT',
    payload: { ...copying, uuidOfElementToCopy: uuid },
    result: type<ListElement>(),
  },
  UPDATE_MINDMAP: {
    isOpenToGuests: true,
    resource: 'LIST_ELEMENT',
    payload: {
      mindmapData: {
        ...anyJson,
        type: ['object', 'null'],
        customCheck: (given: unknown) => given === null || isFormerMap(given),
      },
      ...based,
    },
    result: type<ListElement>(),
  },
  /** Makes a field of another type right behind this one, and fills it from its values. The field itself stays. */
  MIGRATE_LIST_ELEMENT: {
    resource: 'LIST_ELEMENT',
    payload: {
      newElementPrototype: { ...anyJson, type: ['object', 'absent'] },
      migrationParameters: { ...anyJson, type: ['object', 'absent'] },
    },
    result: type<MigratedElement>(),
  },
  /** Numbers the fields anew. -1 as the anchor: the field comes first. */
  SORT_LIST_ELEMENT: {
    resource: 'LIST_ELEMENTS',
    payload: { toSortId: { type: 'number' }, beforeAnchorId: { type: 'number' }, ...based },
    result: type<ListElement[]>(),
  },
  DEPRECATE_LIST_ELEMENT: { resource: 'LIST_ELEMENT', payload: based, result: type<ListElement[]>() },
  RESTORE_LIST_ELEMENT: { resource: 'LIST_ELEMENT', payload: based, result: type<ListElement>() },
  /** An archived field goes for good, with all its values. */
  DELETE_LIST_ELEMENT: { resource: 'LIST_ELEMENT', payload: {}, result: type<null>() },
  /** Moves a column of the boards that group by this field. -1 as the anchor: it comes first. */
  SORT_CATEGORIES: {
    isOpenToGuests: true,
    resource: 'CATEGORY_SORT_ORDER',
    payload: {
      toSortId: column,
      beforeAnchorId: {
        ...column,
        type: ['array', 'number'],
        customCheck: (anchor: unknown) => anchor === -1 || Array.isArray(anchor),
      },
      ...based,
    },
    result: type<CategorySortOrder>(),
  },
  /**
   * Takes a column away: its entries stay and lose the value. That of one category archives the category, wherever an
   * entry holds it.
   */
  DELETE_CATEGORIES_COMBINATION: {
    resource: 'CATEGORY_SORT_ORDER',
    payload: { combination: column },
    result: type<CategorySortOrder>(),
  },
})

/** A request for the fields of more lists is divided. */
export const maxListsPerRequest = 50

export const elementRequests = requests({
  /** Writes answer with all fields of the list, archived ones left out. */
  'GET lists/:listAllId/elements': { isOpenToGuests: true, answer: type<ListElement[]>() },
  /** By the id of the list. Lists that refuse their fields to the user are left out. */
  'POST multiple-lists/elements': {
    isOpenToGuests: true,
    body: { listIds: { ...ids, max: maxListsPerRequest } },
    answer: type<Record<number, ListElement[]>>(),
  },
  'POST lists/:listAllId/elements': {
    anyBody: type<(PayloadOf<'CREATE_LIST_ELEMENT'> & { uuid: string })[]>(),
    answer: type<ListElement[]>(),
  },
  'PUT lists/:listAllId/elements/sort': carries(elementActions.SORT_LIST_ELEMENT),
  'PUT lists/:listAllId/elements/:elementAllId': { body: changedFields, answer: type<(ListElement & Renamed)[]>() },
  'DELETE lists/:listAllId/elements/:elementAllId': { query: based, answer: type<ListElement[]>() },
  'PUT lists/:listAllId/elements/:elementAllId/restore': { query: based, answer: type<ListElement>() },
  'POST lists/:listAllId/elements/:elementAllId/copy': { body: copying, answer: type<ListElement[]>() },
  'PUT lists/:listAllId/elements/:elementAllId/migrate': carries(elementActions.MIGRATE_LIST_ELEMENT),
  'PUT lists/:listAllId/mind-maps/:elementAllId': {
    ...largeBody,
    isOpenToGuests: true,
    body: elementActions.UPDATE_MINDMAP.payload,
    answer: type<ListElement[]>(),
  },
  'PUT lists/:listAllId/elements/:elementAllId/kanbanSort': {
    isOpenToGuests: true,
    body: elementActions.SORT_CATEGORIES.payload,
    answer: type<number[][]>(),
  },
  'DELETE lists/:listAllId/elements/:elementAllId/categories-sort-order-combination': {
    query: { combination: column },
    answer: type<number[][]>(),
  },
  'DELETE lists/:listAllId/deprecated-elements/:elementAllId': { answer: type<void>() },
  'GET lists/:listAllId/deprecated-elements': { answer: type<ListElement[]>() },
  /**
   * Whether whoever led a field to another list may still refer there: entries there name those that others link here
   * without knowing that list. `mayAdopt`: whether whoever asks may read what the formula of the field reads.
   */
  'GET lists/:listAllId/elements/:elementAllId/reach': { answer: type<{ isLost: boolean; mayAdopt: boolean }>() },
  'POST lists/:listAllId/category-sort-orders': { isOpenToGuests: true, body: {}, answer: type<CategorySortOrder[]>() },
})

export const elementLoaders = loaders({
  LIST_ELEMENTS: {
    load: { result: type<ListElement[]>() },
    loadDeprecated: { result: type<ListElement[]>() },
  },
  LIST_ELEMENT: { load: { result: type<ListElement>() } },
  CATEGORY_SORT_ORDER: {
    load: { result: type<CategorySortOrder>() },
  },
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
