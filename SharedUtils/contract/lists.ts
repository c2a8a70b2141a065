/** Workspaces, the lists in them, and the fields that a list gives its entries. */
import type { PublicUser } from '#contract/accounts'
import { based } from '#contract/base'
import {
  type AllId,
  actions,
  carries,
  integer,
  loaders,
  type PayloadOf,
  requests,
  resources,
  string,
  type,
} from '#contract/define'
import type { StoredFile } from '#contract/files'
import {
  isAmong,
  newPlaceFields,
  optionalFlag,
  optionalInteger,
  pickedFile,
  placeFields,
  reordering,
  targetApp,
  visibility,
} from '#contract/place-values'
import { anyJson, name, optionalText, optionalUuid } from '#contract/values'
import type { AppType } from '#shared/apps/apps'
import { listResourceTypes } from '#shared/constants/data-model/resources'
import type { FieldTypeId } from '#shared/elements/element-categories'
import { isFilterTree } from '#shared/filters/check-tree'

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

/** Only the server makes these, so nobody ever sees one without its id. */
export interface Numbered extends Stored {
  id: number
}

/** Of what somebody gives a name. */
export interface Renamed {
  /** What a colleague had called it meanwhile, without the person's knowledge. */
  replacedName?: string
}
/** As the store is told of it. */
export interface ReplacedName extends Required<Renamed> {
  /** Of what bears the name. Lists and folders are changed by their `id`, all others by their `uuid`. */
  id?: number | undefined
  uuid?: string | undefined
  name: string
}

/** A field of a list. Which settings and defaults it has follows from its type, `elementcategory`. */
export interface ListElement extends Numbered {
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
  /** The field there that refers back. */
  mirrorElementUUID?: string | null
  /** Who led the field to that list. The server writes it. */
  userId?: number | undefined
  assignToEntryCreator?: boolean
  [setting: string]: unknown
}

/** What lists and workspaces have in common. */
interface ListOrWorkspace extends Numbered, Pictured {
  name: string
  description?: string | null
  /** Of which kind it is, such as "taskList". */
  resourceType: string
  /** 0: its own members. 1: those of the workspace around it, too. */
  visibility: number
  settings?: Record<string, unknown>
  /** What an app made is its own until it is handed over. Where a record names none, it is the base app's. */
  ownerAppType?: AppType | null
  /** The owner. */
  created_by?: number | null
}

/** What lists, workspaces and organizations are shown by, beside their name. */
export interface Pictured {
  iconClassNames?: string | null
  iconColor?: string | null
  iconBackgroundColor?: string | null
  imageId?: number | null
  coverImageId?: number | null
}

export interface List extends ListOrWorkspace {
  workspaceId: number
  isPublic?: boolean
  publicAccess?: { uuid: string; provider: 'public'; roleId: string } | null
  /** Its entries are still being imported. */
  isBuilding?: boolean | null
  itemName?: string | null
  itemNamePlural?: string | null
  defaultViewModus?: number | null
  backgroundId?: number | null
  sortOrder: number
}

export interface Workspace extends ListOrWorkspace {
  parentWorkspaceId: number | null
  organizationId?: number | null
  lists?: List[]
  /** The two people of a private chat. */
  privateChatUsers?: PublicUser[] | null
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
})

export interface ListStatistics {
  /** Those that the person sees. */
  listEntries: number
  deprecatedListEntries: number
  listElements: number
  /** Given on the list itself. */
  userListAccesses: number
  groupListAccesses: number
}
/**
 * Of entries that wait for each other, the uuids of those without a day to spare, each before those that wait for it.
 */
export type CriticalPath = string[]
/** By the id of the entry, the id of the field, and a name that no other file there has. */
export type ExportedFiles = Record<number, Record<number, Record<string, StoredFile>>>
/** Which field plays each part in a list of another kind, and which of its categories theirs. */
export type ElementRoles = Record<
  string,
  { elementUUID: string; categoryRoles?: Record<string, { categoryUUID: string }> }
>

export const listFields = {
  ...placeFields,
  settings: { ...placeFields.settings, serverWrites: ['calendarSync', 'icalLink.userId'] },
  itemName: optionalText,
  itemNamePlural: optionalText,
  defaultViewModus: {
    type: ['number', 'null', 'absent'],
    customCheck: (type?: number | null) => Number.isSafeInteger(type ?? 0),
  },
} as const
const ofList = { resource: 'LIST', result: type<List>() } as const
const answer = type<List>()
const background = { backgroundId: { type: ['number', 'null'] }, ...based } as const
export const cloning = { uuid: optionalUuid, name: placeFields.name, cloneEntries: optionalFlag } as const

export const listActions = actions({
  /** The list begins with the fields that its kind has. */
  CREATE_LIST: {
    ...ofList,
    identifiers: {},
    payload: {
      ...listFields,
      ...newPlaceFields,
      workspaceId: integer,
      name,
      resourceType: { type: ['string', 'absent'], customCheck: isAmong(listResourceTypes) },
    },
  },
  UPDATE_LIST: { ...ofList, payload: { ...listFields, ...based }, result: type<List & Renamed>() },
  UPDATE_LIST_VISIBILITY: { ...ofList, payload: { visibility, ...based } },
  UPDATE_LIST_BACKGROUND: { ...ofList, payload: background },
  REORDER_LISTS_OF_WORKSPACE: { resource: 'WORKSPACE', payload: reordering, result: type<Workspace>() },
  /** Without an anchor it comes last. */
  MOVE_LIST_TO_WORKSPACE: {
    resource: 'WORKSPACES_WITH_LISTS',
    payload: { listId: integer, workspaceId: integer, beforeAnchorId: optionalInteger, ...based },
    result: type<null>(),
  },
  DEPRECATE_LIST: { ...ofList, payload: based },
  RESTORE_LIST: { ...ofList, payload: based },
  /** For good, and only what was archived before. Nothing is left to answer a repeat with. */
  DELETE_LIST: { ...ofList, payload: {}, result: type<List | null>() },
  /** Answers with the copy. It has the fields and views, and unless that is declined the entries. */
  CLONE_LIST: { ...ofList, payload: { workspaceId: integer, ...cloning } },
  MIGRATE_LIST_TYPE: { ...ofList, payload: { listType: string, elementRoles: anyJson } },
  TRANSFER_LIST_OWNERSHIP: { ...ofList, payload: { userId: integer } },
  TRANSFER_LIST_APP_OWNERSHIP: { ...ofList, payload: targetApp },
  UPLOAD_LIST_IMAGE: { ...ofList, payload: pickedFile },
  UPLOAD_LIST_COVER_IMAGE: { ...ofList, payload: pickedFile },
  DELETE_LIST_IMAGE: { ...ofList, payload: {} },
  DELETE_LIST_COVER_IMAGE: { ...ofList, payload: {} },
})

const imageUpload = { isUpload: true, body: { uuid: optionalUuid }, answer } as const
const exportedFiles = {
  filter: {
    type: ['object', 'null', 'absent'],
    isAnyJson: true,
    customCheck: (filter: unknown) => filter == null || isFilterTree(filter),
  },
  includeDeprecatedEntries: optionalFlag,
} as const

export const listRequests = requests({
  'GET workspaces/:workspaceAllId/lists': { answer: type<List[]>() },
  'POST workspaces/:workspaceAllId/lists': { anyBody: type<Omit<PayloadOf<'CREATE_LIST'>, 'workspaceId'>>(), answer },
  'PUT workspaces/:workspaceAllId/lists/sort': { body: reordering, answer: type<List[]>() },
  'GET lists/:listAllId': { isOpenToGuests: true, answer },
  'PUT lists/:listAllId': carries(listActions.UPDATE_LIST),
  'PUT lists/:listAllId/visibility': carries(listActions.UPDATE_LIST_VISIBILITY),
  'PUT lists/:listAllId/background': { body: background, answer },
  /** Answers with the lists that lie there now. */
  'PUT lists/:listAllId/move/:workspaceAllId': {
    body: { beforeAnchorId: optionalInteger, ...based },
    answer: type<List[]>(),
  },
  'DELETE lists/:listAllId': { query: based, answer },
  'GET users/me/deprecated-lists': { answer: type<List[]>() },
  'GET workspaces/:workspaceAllId/deprecated-lists': { answer: type<List[]>() },
  'PUT deprecated-lists/:listAllId/restore': { query: based, answer },
  'DELETE deprecated-lists/:listAllId': { answer: type<List | null>() },
  'POST clone/list/:listAllId/workspace/:workspaceAllId': { body: cloning, answer },
  'PUT lists/:listAllId/resource-type': {
    body: listActions.MIGRATE_LIST_TYPE.payload,
    answer: type<{ list: List; elements: ListElement[] }>(),
  },
  'PUT lists/:listAllId/owner': { body: { userId: integer }, answer },
  'PUT lists/:listAllId/apps/:targetAppType/owner': { answer },
  'POST lists/:listAllId/image': imageUpload,
  'POST lists/:listAllId/cover-image': imageUpload,
  'DELETE lists/:listAllId/image': { answer },
  'DELETE lists/:listAllId/cover-image': { answer },
  'GET lists/:listAllId/statistics': { answer: type<ListStatistics>() },
  'GET lists/:listAllId/dependencies/:dependencyElementAllId/dates/:dateElementAllId/critical-paths': {
    isOpenToGuests: true,
    answer: type<CriticalPath[]>(),
  },
  'POST lists/:listAllId/export-files': { body: exportedFiles, answer: type<ExportedFiles>() },
})

const allId = { type: ['number', 'string'] } as const
export const listLoaders = loaders({
  LIST: {
    /** Also by its short id or uuid. */
    load: { identifiers: { id: allId }, result: type<List>() },
    loadStatistics: { result: type<ListStatistics>() },
    loadCriticalPaths: {
      params: { dependencyElementAllId: allId, dateElementAllId: allId },
      result: type<CriticalPath[]>(),
    },
    loadExportedListFiles: { params: exportedFiles, result: type<ExportedFiles>() },
  },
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
