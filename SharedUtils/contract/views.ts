/** Saved ways of looking at entries: of a list, of a workspace that holds views, or of a person. */
import { based } from '#contract/base'
import {
  actions,
  carries,
  commands,
  integer,
  largeBody,
  loaders,
  requests,
  resources,
  string,
  type,
} from '#contract/define'
import type { ListElement, Renamed, Stored } from '#contract/lists'
import { anyJson, uuid } from '#contract/values'
import type { AppType } from '#shared/apps/apps'
import type { SourceFilter } from '#shared/filters/source-filter'
import { areWidgetChanges, maxWidgets } from '#shared/views/changed-widgets'
import { areBranchColors, areNodeOffsets } from '#shared/views/map-nodes'
import {
  isListViewType,
  isUserViewType,
  type ListViewType,
  type UserViewType,
  viewTypes,
} from '#shared/views/view-types'

export interface SavedView extends Stored {
  /** Who made it; nobody for the view with which a list begins. */
  userId?: number | null
  type: number
  name: string
  description?: string | null
  /** Without it only its maker sees the view. */
  isPublic?: boolean
  sortOrder?: number
  /** Settings of single fields stand under their uuids. */
  settings: Record<string, unknown>
}
export interface ListView extends SavedView {
  listId: number
  type: ListViewType
  isPublic: boolean
}
/** Gathers entries of many lists. */
export interface UserView extends SavedView {
  type: UserViewType
  /** The app in which a personal view was made. */
  ownerAppType?: AppType | null
  settings: Record<string, unknown> & { sourceFilter?: SourceFilter | null }
}
export interface WorkspaceView extends UserView {
  workspaceId: number
}

const ofList = { listId: integer } as const
const ofWorkspace = { workspaceId: integer } as const
const listView = { listId: integer, uuid } as const
const workspaceView = { workspaceId: integer, uuid } as const
const userView = { uuid } as const

export const viewResources = resources({
  VIEWS: ofList,
  VIEW: listView,
  WORKSPACE_VIEWS: ofWorkspace,
  WORKSPACE_VIEW: workspaceView,
  USER_VIEW: userView,
  LAST_USED_VIEW_UUID_PER_LIST: ofList,
  LAST_USED_VIEW_UUID_PER_WORKSPACE: ofWorkspace,
})

const viewFields = {
  name: { type: ['string', 'absent'] },
  description: { type: ['string', 'null', 'absent'] },
  settings: { ...anyJson, type: ['object', 'absent'], serverWrites: ['lateQuestions', 'mailsBy'] },
  isPublic: { type: ['boolean', 'absent'] },
} as const
const changedFields = {
  ...viewFields,
  ...based,
  /** The names of the settings that change; all others stay as they are stored. Absent: all are replaced. */
  changedSettings: { type: ['array', 'absent'], items: string, max: 10_000 },
  /** Of a dashboard, by their uuids; null removes one. All others stay. */
  changedWidgets: { ...anyJson, type: ['object', 'absent'], customCheck: areWidgetChanges },
  /** What the dashboard shows as long as no widgets are stored: these are changed then. */
  usualWidgets: { type: ['array', 'absent'], items: anyJson, max: maxWidgets },
  /** The changed ones as their user saw them: what others have made of them since then stays. */
  seenWidgets: { type: ['array', 'absent'], items: anyJson, max: maxWidgets },
} as const
/** Merged into the settings by entry, or by page and question, so that each change is about its own only. */
const listViewFields = {
  ...changedFields,
  /** A `FormChange`. The server looks at its parts, so that the first page need not bring along how. */
  formChange: { ...anyJson, type: ['object', 'absent'] },
  nodePositions: { ...anyJson, type: ['object', 'absent'], customCheck: areNodeOffsets },
  branchColors: { ...anyJson, type: ['object', 'absent'], customCheck: areBranchColors },
} as const
/** Copies of lists bring the graphs of former versions along. */
const isKnownType = (type: unknown) => isListViewType(type) || type === viewTypes.GRAPH
const newListView = { ...viewFields, type: { type: 'number', customCheck: isKnownType } } as const
const newGatheringView = { ...viewFields, type: { type: 'number', customCheck: isUserViewType } } as const
/** The anchor is the view that is to stand right before the moved one; null: it comes first. */
const move = { toSortUuid: uuid, beforeAnchorUuid: { ...uuid, type: ['string', 'null'] }, ...based } as const
const allId = { type: ['string', 'number'] } as const
const optionalAllId = { type: ['string', 'number', 'absent'] } as const
const askedMove = {
  toSortAllId: allId,
  beforeAnchorAllId: { type: ['string', 'number', 'null'] },
  ...based,
} as const

export interface MigratedMindmap {
  mindmapView: ListView
  subentriesElement: ListElement
}

export const viewActions = actions({
  /** Private, unless it says otherwise. */
  CREATE_LIST_VIEW: { resource: 'VIEW', payload: newListView, result: type<ListView>() },
  UPDATE_LIST_VIEW: { resource: 'VIEW', payload: listViewFields, result: type<ListView & Renamed>() },
  DEPRECATE_LIST_VIEW: { resource: 'VIEW', payload: {}, result: type<ListView>() },
  /** Names the view that is copied, and answers with the copy, which is private. */
  COPY_LIST_VIEW: { resource: 'VIEW', payload: { name: viewFields.name }, result: type<ListView>() },
  /** Turns a mind map of the former kind into subentries, and its view into one that draws these. */
  MIGRATE_MINDMAP_VIEW: { resource: 'VIEW', payload: {}, result: type<MigratedMindmap>() },
  /** Among the public views, or among one's private ones. */
  REORDER_LIST_VIEW: { resource: 'VIEWS', payload: move, result: type<ListView[]>() },

  /** Public, unless it says otherwise. */
  CREATE_WORKSPACE_VIEW: { resource: 'WORKSPACE_VIEW', payload: newGatheringView, result: type<WorkspaceView>() },
  UPDATE_WORKSPACE_VIEW: {
    resource: 'WORKSPACE_VIEW',
    payload: changedFields,
    result: type<WorkspaceView & Renamed>(),
  },
  DEPRECATE_WORKSPACE_VIEW: { resource: 'WORKSPACE_VIEW', payload: {}, result: type<WorkspaceView>() },
  REORDER_WORKSPACE_VIEW: { resource: 'WORKSPACE_VIEWS', payload: move, result: type<WorkspaceView[]>() },

  CREATE_USER_VIEW: {
    resource: 'USER_VIEW',
    payload: { ...newGatheringView, ownerAppType: { type: ['string', 'absent'] } },
    result: type<UserView>(),
  },
  UPDATE_USER_VIEW: { resource: 'USER_VIEW', payload: changedFields, result: type<UserView & Renamed>() },
  DEPRECATE_USER_VIEW: { resource: 'USER_VIEW', payload: {}, result: type<UserView>() },
  REORDER_USER_VIEW: { resource: 'USER_VIEWS', payload: move, result: type<UserView[]>() },
})

/** "any" as the type leaves it open. */
const preference = {
  viewType: optionalAllId,
  similarViewAllId: optionalAllId,
  autoCreatePreferredViewType: { type: ['boolean', 'absent'] },
} as const
const viewType = { type: ['number', 'absent'] } as const

/** Several views are always all live ones that this person sees there, in their order. */
export const viewRequests = requests({
  'GET users/me/lists/:listAllId/views': { isOpenToGuests: true, answer: type<ListView[]>() },
  'GET users/me/lists/:listAllId/views/preferred': {
    isOpenToGuests: true,
    query: preference,
    answer: type<ListView>(),
  },
  'PUT users/me/lists/:listAllId/views/preferred': { body: { viewId: integer }, answer: type<void>() },
  'POST lists/:listAllId/views': { body: { ...newListView, uuid }, answer: type<ListView>() },
  'PUT lists/:listAllId/views/sort': { body: askedMove, answer: type<ListView[]>() },
  'PUT lists/:listAllId/views/:viewAllId': { ...largeBody, body: listViewFields, answer: type<ListView & Renamed>() },
  'DELETE lists/:listAllId/views/:viewAllId': { answer: type<ListView>() },
  'POST lists/:listAllId/views/:viewAllId/copy': carries(viewActions.COPY_LIST_VIEW),
  'PUT lists/:listAllId/views/:viewAllId/migrate-mindmap': { answer: type<MigratedMindmap>() },

  'GET workspaces/:workspaceAllId/views': { isOpenToGuests: true, answer: type<WorkspaceView[]>() },
  'POST workspaces/:workspaceAllId/views': { body: { ...newGatheringView, uuid }, answer: type<WorkspaceView>() },
  'PUT workspaces/:workspaceAllId/views/sort': { body: askedMove, answer: type<WorkspaceView[]>() },
  'PUT workspaces/:workspaceAllId/views/:viewAllId': { body: changedFields, answer: type<WorkspaceView & Renamed>() },
  'DELETE workspaces/:workspaceAllId/views/:viewAllId': { answer: type<WorkspaceView>() },

  'GET users/me/views': { answer: type<UserView[]>() },
  /** These four make the view when the person has none of its type. */
  'GET users/me/views/preferred': { query: { viewType: newGatheringView.type }, answer: type<UserView>() },
  'GET users/me/calendar/preferred': { answer: type<UserView>() },
  'GET users/me/views/tags/preferred': { answer: type<UserView>() },
  'GET users/me/views/user-assignments/preferred': { answer: type<UserView>() },
  'GET users/me/views/:viewAllId': { answer: type<UserView>() },
  'POST users/me/views': { body: { ...newGatheringView, uuid }, answer: type<UserView>() },
  'PUT users/me/views/sort': { body: askedMove, answer: type<UserView[]>() },
  'PUT users/me/views/:viewAllId': { body: changedFields, answer: type<UserView & Renamed>() },
  'DELETE users/me/views/:viewAllId': { answer: type<UserView>() },
})

export const viewLoaders = loaders({
  VIEWS: {
    load: { result: type<ListView[]>() },
    /** The view to open. It is the last used one from then on. */
    loadPreferred: { params: preference, result: type<ListView>() },
  },
  VIEW: { load: { result: type<ListView>() } },
  WORKSPACE_VIEWS: {
    load: { result: type<WorkspaceView[]>() },
    loadPreferred: { result: type<WorkspaceView | null>() },
    loadUsingAllId: { params: { viewAllId: allId }, result: type<WorkspaceView>() },
  },
  WORKSPACE_VIEW: { load: { result: type<WorkspaceView>() } },
  USER_VIEWS: {
    load: { result: type<UserView[]>() },
    loadUsingAllId: {
      params: { viewAllId: { ...allId, customCheck: (given: unknown) => given !== '' } },
      result: type<UserView>(),
    },
    loadPreferred: { params: { viewType }, result: type<UserView | null>() },
    loadPreferredOrCreate: { params: { viewType: integer }, result: type<UserView>() },
  },
  CURRENT_USER: {
    loadUserCalendarView: { result: type<UserView>() },
    loadUserTagsView: { result: type<UserView>() },
    loadUserAssignmentsView: { result: type<UserView>() },
    /** Of all lists that are kept on this device. */
    loadAllListViews: { params: { viewType }, result: type<ListView[]>() },
  },
})

export const viewCommands = commands({
  setLastUsedWorkspaceView: { params: { workspaceId: integer, viewUuid: string }, result: type<null>() },
  setLastUsedUserView: { params: { viewUuid: string }, result: type<null>() },
})

declare module '#contract/define' {
  interface Resources {
    /** By uuid, as the other two collections. */
    VIEWS: Readonly<Record<string, ListView>>
    VIEW: ListView
    WORKSPACE_VIEWS: Readonly<Record<string, WorkspaceView>>
    WORKSPACE_VIEW: WorkspaceView
    USER_VIEWS: Readonly<Record<string, UserView>>
    USER_VIEW: UserView
    LAST_USED_VIEW_UUID_PER_LIST: string
    LAST_USED_VIEW_UUID_PER_WORKSPACE: string
    LAST_USED_USER_VIEW_UUID: string
  }
  interface ResourceIdentifiers extends ViewResources {}
  interface Actions extends ViewActions {}
  interface Requests extends ViewRequests {}
  interface Commands extends ViewCommands {}
  interface LoaderAreas {
    views: typeof viewLoaders
  }
}
declare module '#contract/socket' {
  /** A view that has become private comes to the others as archived, without its settings. */
  interface Pushes {
    views: { listIdentifier: number; data: ListView[] }
    workspaceViews: { workspaceIdentifier: number; data: WorkspaceView[] }
    userViews: { data: UserView[] }
  }
}
type ViewResources = typeof viewResources
type ViewActions = typeof viewActions
type ViewRequests = typeof viewRequests
type ViewCommands = typeof viewCommands
