/** Workspaces, the lists in them, and the fields that a list gives its entries. */
import { type AllId, actions, integer, loaders, type PayloadOf, requests, resources, type } from '#contract/define'
import { isName, name, optionalText } from '#contract/values'
import type { AppType } from '#shared/apps'
import { listResourceTypes, workspaceResourceTypes } from '#shared/constants/data-model/resources'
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

/** What an app made is its own until it is handed over. Where a record names none, it is the base app's. */
interface OfApp {
  ownerAppType?: AppType | null
}

export interface List extends Stored, OfApp {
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
  /** The owner. */
  created_by?: number | null
}

export interface Workspace extends Stored, OfApp {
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
  /** The owner. */
  created_by?: number | null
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
})

const isAmong = (values: object) => (value?: string) => value === undefined || Object.values(values).includes(value)
const settings = { type: ['object', 'absent'] } as const
const visibility = { type: ['number', 'absent'], customCheck: (value?: number) => value === undefined || value === 0 || value === 1 } as const
/** Given by whoever makes the record, so that nothing is made twice. */
const uuid = { type: ['string', 'absent'] } as const

/** What people change of a list. Settings are merged by top-level key. */
const listFields = {
  name: { type: ['string', 'absent'], customCheck: isName },
  description: optionalText,
  itemName: optionalText,
  itemNamePlural: optionalText,
  iconClassNames: optionalText,
  iconColor: optionalText,
  iconBackgroundColor: optionalText,
  defaultViewModus: { type: ['number', 'absent'] },
  settings,
} as const

export const listActions = actions({
  CREATE_WORKSPACE: {
    resource: 'WORKSPACE',
    identifiers: {},
    payload: {
      uuid,
      name,
      description: optionalText,
      resourceType: { type: ['string', 'absent'], customCheck: isAmong(workspaceResourceTypes) },
      parentWorkspaceId: { type: ['number', 'null', 'absent'] },
      organizationId: { type: ['number', 'null', 'absent'] },
      visibility,
      settings,
    },
    result: type<Workspace>(),
  },
  /** The list begins with the fields that its kind has. */
  CREATE_LIST: {
    resource: 'LIST',
    identifiers: {},
    payload: {
      ...listFields,
      uuid,
      workspaceId: integer,
      name,
      resourceType: { type: ['string', 'absent'], customCheck: isAmong(listResourceTypes) },
      visibility,
    },
    result: type<List>(),
  },
  UPDATE_LIST: { resource: 'LIST', identifiers: { id: integer }, payload: listFields, result: type<List>() },
})

export const listRequests = requests({
  'GET users/me/workspacesWithLists': { answer: type<Workspace[]>() },
  'POST workspaces': { body: listActions.CREATE_WORKSPACE.payload, answer: type<Workspace>() },
  'GET workspaces/:workspaceAllId': { answer: type<Workspace>() },
  'GET workspaces/:workspaceAllId/lists': { answer: type<List[]>() },
  'POST workspaces/:workspaceAllId/lists': { anyBody: type<Omit<PayloadOf<'CREATE_LIST'>, 'workspaceId'>>(), answer: type<List>() },
  'GET lists/:listAllId': { isOpenToGuests: true, answer: type<List>() },
  'PUT lists/:listAllId': { body: listFields, answer: type<List>() },
})

export const listLoaders = loaders({
  WORKSPACES_WITH_LISTS: { load: { identifiers: {}, result: type<readonly Workspace[]>() } },
  LIST: { load: { identifiers: { id: integer }, result: type<List>() } },
})

/** The record that an id, a short id or a uuid names. */
export const hasAllId = (record: { id?: number; uuid: string; shortId?: string }, allId: AllId): boolean =>
  record.id === allId || record.uuid === allId || record.shortId === allId

declare module '#contract/define' {
  interface Resources {
    WORKSPACES_WITH_LISTS: readonly Workspace[]
    WORKSPACE: Workspace
    LIST: List
  }
  interface ResourceIdentifiers extends ListResources {}
  interface Actions extends ListActions {}
  interface Requests extends ListRequests {}
  interface LoaderAreas {
    lists: typeof listLoaders
  }
}
type ListResources = typeof listResources
type ListActions = typeof listActions
type ListRequests = typeof listRequests
