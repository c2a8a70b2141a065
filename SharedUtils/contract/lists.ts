/** Workspaces, the lists in them, and the fields that a list gives its entries. */
import { type AllId, integer, requests, resources, string, type } from '#contract/define'
import type { FieldTypeId } from '#shared/element-categories'

/** What every stored record has. `id` and `shortId` come from the server, `uuid` from whoever made the record. */
export interface Stored {
  id?: number
  uuid: string
  shortId?: string
  created_at?: string
  updated_at?: string
  /** Set while the record is archived. */
  deprecated_at?: string | null
}

export interface Category {
  id?: number
  uuid: string
  name: string
  colorHex: string
  sortOrder?: number
  /** In task lists: the open and the finished stage. */
  resourceRole?: 'todo' | 'done' | null
  deprecated_at?: string | null
}

/** A field of a list. Which settings and defaults it has follows from its type, `elementcategory`. */
export interface ListElement extends Stored {
  listId: number
  name: string
  description?: string | null
  elementcategory: FieldTypeId
  isPrimary?: boolean
  sortOrder?: number
  resourceRole?: string | null
  /** Defaults of new entries, by value key. */
  businessData?: Record<string, unknown> | null
  elementData?: ElementData | null
  formulaData?: object | null
}

export interface ElementData {
  predefinedCategories?: Category[]
  /** The list whose entries are referenced. */
  childList?: { id: number; uuid?: string }
  childListUUID?: string
  assignToEntryCreator?: boolean
  [setting: string]: unknown
}

export interface List extends Stored {
  name: string
  description?: string | null
  workspaceId: number
  /** The kind of list, such as "taskList". */
  resourceType: string
  /** 0: the list's own members. 1: those of its workspace too. */
  visibility: number
  isPublic?: boolean
  publicAccess?: { uuid: string; provider: 'public'; roleId: string } | null
  isBuilding?: boolean
  itemName?: string | null
  itemNamePlural?: string | null
  iconClassNames?: string | null
  iconColor?: string | null
  iconBackgroundColor?: string | null
  defaultViewModus?: number
  settings?: Record<string, unknown>
  backgroundId?: number | null
  imageId?: number | null
  coverImageId?: number | null
  sortOrder: number
}

export interface Workspace extends Stored {
  name: string
  description?: string | null
  resourceType: string
  parentWorkspaceId: number | null
  organizationId?: number | null
  lists?: List[]
  /** 0: direct accesses only. 1: those of the parent workspace too. */
  visibility: number
  settings?: Record<string, unknown>
  imageId?: number | null
  coverImageId?: number | null
  sortOrder?: number
}

/** The order of a board's columns. Each column is a list of category ids. */
export interface CategorySortOrder {
  listId: number
  elementId: number
  sortedCategoryIds: number[][]
}

export const listResources = resources({
  LIST: { id: integer },
  WORKSPACE: { id: integer },
  LIST_ELEMENTS: { listId: integer },
  LIST_ELEMENT: { listId: integer, uuid: string },
  CATEGORY_SORT_ORDERS_PER_LIST: { listId: integer },
  CATEGORY_SORT_ORDER: { listId: integer, elementId: integer },
})

export const listRequests = requests({
  'GET users/me/workspacesWithLists': { answer: type<Workspace[]>() },
  'GET lists/:listAllId': { isOpenToGuests: true, answer: type<List>() },
  'GET lists/:listAllId/elements': { isOpenToGuests: true, answer: type<ListElement[]>() },
  'GET lists/:listAllId/deprecated-elements': { answer: type<ListElement[]>() },
  'POST lists/:listAllId/category-sort-orders': { body: {}, answer: type<CategorySortOrder[]>() },
})

/** The record that an id, a short id or a uuid names. */
export const hasAllId = (record: { id?: number; uuid: string; shortId?: string }, allId: AllId): boolean =>
  record.id === allId || record.uuid === allId || record.shortId === allId

declare module '#contract/define' {
  interface Resources {
    WORKSPACES_WITH_LISTS: readonly Workspace[]
    WORKSPACE: Workspace
    LIST: List
    /** By uuid. */
    LIST_ELEMENTS: Readonly<Record<string, ListElement>>
    LIST_ELEMENT: ListElement
    CATEGORY_SORT_ORDERS_PER_LIST: readonly CategorySortOrder[]
    CATEGORY_SORT_ORDER: CategorySortOrder
  }
  interface ResourceIdentifiers extends ListResources {}
  interface Requests extends ListRequests {}
}
type ListResources = typeof listResources
type ListRequests = typeof listRequests
