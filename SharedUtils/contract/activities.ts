/** What happened in a workspace, list or entry, comments among it. */
import { actions, commands, integer, loaders, requests, resources, type } from '#contract/define'
import type { ListEntry } from '#contract/entries'
import type { StoredFile } from '#contract/files'
import type { Stored } from '#contract/lists'
import { optionalWatermark, type Watermark } from '#contract/synchronization'
import { anyJson, ids, uuid } from '#contract/values'
import { getValidationForActivityLoader } from '#shared/activities/activity-loader'
import { type ActivityCreatedIn, type ActivityType, enrichmentTypes } from '#shared/constants/data-model/activities'
import type { TextType } from '#shared/constants/data-model/fields'

/** What a comment carries besides its text. Each type has a part of its own. */
export interface Enrichment {
  type: string
  uuid?: string
  created_at?: string
  fileId?: number
  file?: Partial<StoredFile> | null
  /** Until it is uploaded: the picked file, and the uuid that it is to get. */
  fileBlob?: File
  fileUUID?: string
  listId?: number
  listEntryUUID?: string
  data?: { url?: string; [detail: string]: unknown } | null
}

export interface Reaction {
  uuid?: string
  userId: number
  emoji: string
}

/** Somebody whom a message was for, and when they read it. */
export interface MessageReceiver {
  userId: number
  read_at: string | null
}

/** One value before and after. Those that are ids bring their texts along, in the same order. */
export interface ValueChange {
  valueFrom: unknown
  valueTo: unknown
  valueFromAsStrings?: string[]
  valueToAsStrings?: string[]
  valueFromIsDone?: boolean
  valueToIsDone?: boolean
  /** Of references: where the entries lie. */
  listId?: number
  /** Of texts, where they are formatted. */
  textTypeFrom?: TextType
  textTypeTo?: TextType
}

/** Names of places lie in it as they were then: the reader may not see the records. */
export interface Activity extends Stored {
  type: ActivityType
  created_in: ActivityCreatedIn
  organizationId?: number | null
  workspaceId?: number | null
  workspaceShortId?: string
  workspaceName?: string
  workspaceType?: string
  listId?: number | null
  listShortId?: string
  listName?: string
  listType?: string
  listEntryId?: number | null
  listEntryUUID?: string
  listEntryShortId?: string
  listEntryDisplayString?: string | null
  listEntryDeprecated_at?: string | null
  elementId?: number | null
  elementName?: string
  elementData?: object | null
  /** Null for an author without an account. */
  userId: number | null
  userDisplayname?: string
  userUsername?: string
  userFullname?: string
  userInitials?: string
  userImagelink?: string | null
  userIsImagePreferred?: boolean
  /** Only where the reader knows it anyway: guests of public lists read this too. */
  userEmail?: string
  /** Where no user did it. */
  originProvider?: string | null
  originData?: { accessUUID?: string | null; accessName?: string; automationUUID?: string } | null
  /** The text of a comment, and the comment that it answers. */
  message?: string | null
  parentUUID?: string | null
  enrichments?: readonly Enrichment[]
  /** One a person and emoji. */
  reactions?: readonly Reaction[]
  /** Of the reader's own messages in chats. */
  receivers?: readonly MessageReceiver[]
  changedData?: object | null
  /** It stands for a change of so many entries at once. */
  isBulk?: boolean
  bulk_rowcount?: number
  /** When it happened, for what came here later. */
  origin_created_at?: string | null
}

/** Names a comment: one of an entry by its list. */
export type ActivityIdentifiers = { uuid: string; listId: number } | { uuid: string; workspaceId: number }

export interface ActivityPage {
  /** The newest first. */
  activities: Activity[]
  thereAreMoreResults: boolean
  total: number
  skipped: number
  /** What the page's replies answer, where that was asked for. */
  parentActivitiesByUuid?: Record<string, Activity>
  /** A device without a connection answers, and has nothing of these. */
  missingListIds?: number[]
}

/** The newest one of each chat; a workspace's may be that of one of its lists. */
export interface LatestActivities {
  listIds: number[]
  byList: Record<number, Activity | null>
  byWorkspace: Record<number, Activity | null>
  byListAndEntry: Record<number, Record<string, Activity | null>>
}

export const maxMessageLength = 100_000
const maxEmojiLength = 64
const maxEnrichments = 100

const isOptional = (value: unknown, kind: 'string' | 'object') => value == null || typeof value === kind
function isEnrichment(given: Enrichment | null): boolean {
  if (!given || !isOptional(given.uuid, 'string') || !isOptional(given.data, 'object')) return false
  if (given.type === enrichmentTypes.LINK) return typeof given.data?.url === 'string'
  if (given.type === enrichmentTypes.LIST_ENTRY)
    return Number.isInteger(given.listId) && typeof given.listEntryUUID === 'string'
  return given.type === enrichmentTypes.FILE || given.type === enrichmentTypes.DOCUMENT_COMMENT
}
const areEnrichments = (given: Enrichment[] = []) => given.every(isEnrichment)
const namesActivity = ({ uuid, listId, workspaceId }: Partial<Activity>) =>
  typeof uuid === 'string' && Number.isInteger(listId ?? workspaceId)

const message = { type: 'string', customCheck: (text: string) => text.length <= maxMessageLength } as const
const optionalString = { type: ['string', 'absent'] } as const
const otherActivity = { type: 'object', isAnyJson: true, customCheck: namesActivity } as const
const emoji = { type: 'string', customCheck: (text: string) => text !== '' && text.length <= maxEmojiLength } as const
const numbers = { ...ids, type: ['array', 'null', 'absent'] } as const

const newComment = {
  /** The one of the identifiers counts. */
  uuid: { ...uuid, type: ['string', 'absent'] },
  message,
  created_at: { type: ['date', 'string', 'absent'] },
  parentUUID: { type: ['string', 'null', 'absent'] },
  enrichments: { type: ['array', 'absent'], items: anyJson, max: maxEnrichments, customCheck: areEnrichments },
} as const

export const activityResources = resources({
  ACTIVITIES: { listId: integer },
  LIST_ACTIVITY: { listId: integer, uuid },
  LIST_ENTRY_ACTIVITY: { listId: integer, listEntryUuid: uuid, uuid },
  ACTIVITIES_PER_WORKSPACE: { workspaceId: integer },
  WORKSPACE_ACTIVITY: { workspaceId: integer, uuid },
  ORGANIZATION_ACTIVITY: { organizationId: integer, uuid },
})

const result = type<Activity>()
const inList = { resource: 'LIST_ACTIVITY', result } as const
const inEntry = { resource: 'LIST_ENTRY_ACTIVITY', result } as const
const inWorkspace = { resource: 'WORKSPACE_ACTIVITY', result } as const
const creates = { payload: newComment, isOpenToGuests: true } as const
const copies = { payload: { sourceActivityIdentifiers: otherActivity } } as const
const reacts = { payload: { uuid: newComment.uuid, emoji } } as const

export const activityActions = actions({
  CREATE_LIST_COMMENT: { ...inList, ...creates },
  CREATE_LIST_ENTRY_COMMENT: { ...inEntry, ...creates },
  CREATE_WORKSPACE_COMMENT: { ...inWorkspace, ...creates },
  COPY_LIST_COMMENT_FROM_ACTIVITY: { ...inList, ...copies },
  COPY_LIST_ENTRY_COMMENT_FROM_ACTIVITY: { ...inEntry, ...copies },
  COPY_WORKSPACE_COMMENT_FROM_ACTIVITY: { ...inWorkspace, ...copies },
  UPDATE_LIST_COMMENT: { ...inList, payload: { message } },
  UPDATE_WORKSPACE_COMMENT: { ...inWorkspace, payload: { message } },
  DEPRECATE_LIST_COMMENT: { ...inList, payload: {} },
  DEPRECATE_WORKSPACE_COMMENT: { ...inWorkspace, payload: {} },
  ADD_LIST_COMMENT_REACTION: { ...inList, ...reacts },
  ADD_WORKSPACE_COMMENT_REACTION: { ...inWorkspace, ...reacts },
  /** Takes back the person's own reaction with this emoji. */
  DEPRECATE_LIST_COMMENT_REACTION: { ...inList, ...reacts },
  DEPRECATE_WORKSPACE_COMMENT_REACTION: { ...inWorkspace, ...reacts },
  /** The identifiers are those of the new entry. */
  CONVERT_COMMENT_TO_ENTRY: {
    resource: 'LIST_ENTRY',
    payload: { activityIdentifiers: otherActivity },
    result: type<ListEntry>(),
  },
})

const { loadFromCache, ...paging } = getValidationForActivityLoader()
const targetActivityUuid = optionalString
const includeParentActivities = { type: 'boolean', default: false } as const
const ofUser = { ...paging, query: optionalString, created_in: numbers, listIds: numbers } as const
const ofEntry = {
  ...paging,
  query: optionalString,
  targetActivityUuid,
  includeParentActivities,
  listElementIds: numbers,
} as const
const ofList = {
  ...paging,
  query: optionalString,
  targetActivityUuid,
  includeParentActivities,
  created_in: numbers,
} as const
const ofWorkspace = { ...ofList, includeDeprecatedActivities: { type: 'boolean', default: true } } as const

const page = { isOpenToGuests: true, answer: type<ActivityPage>() } as const
const one = { answer: result } as const
const copy = { body: { uuid }, answer: result } as const
const changedSince = {
  body: {
    filter: paging.filter,
    limit: { type: 'number', default: 5000 },
    watermark: optionalWatermark,
    excludeDeprecatedBefore: optionalString,
  },
  answer: type<{ activities: Activity[]; nextWatermark: Watermark | null }>(),
} as const
const latest = { listIds: numbers, workspaceIds: numbers, filter: paging.filter } as const

export const activityRequests = requests({
  'POST users/me/lists/:listAllId/activities': { isOpenToGuests: true, body: newComment, ...one },
  'POST users/me/lists/:listAllId/entries/:entryAllId/activities': { isOpenToGuests: true, body: newComment, ...one },
  'POST users/me/workspaces/:workspaceAllId/activities': { isOpenToGuests: true, body: newComment, ...one },
  'POST activities/:activityAllId/copy/lists/:listAllId': copy,
  'POST activities/:activityAllId/copy/lists/:listAllId/entries/:entryAllId': copy,
  'POST activities/:activityAllId/copy/workspaces/:workspaceAllId': copy,
  'POST activities/:activityAllId/convert/lists/:listAllId/entries': {
    body: { entryPrototype: anyJson },
    answer: type<{ entry: ListEntry; activity: Activity }>(),
  },
  'GET lists/:listAllId/activities/:activityAllId': { isOpenToGuests: true, ...one },
  'PUT lists/:listAllId/activities/:activityAllId': { body: { message }, ...one },
  'DELETE lists/:listAllId/activities/:activityAllId': one,
  'POST lists/:listAllId/activities/:activityAllId/reactions': { body: reacts.payload, ...one },
  'DELETE lists/:listAllId/activities/:activityAllId/reactions': { query: { emoji }, ...one },
  'GET workspaces/:workspaceAllId/activities/:activityAllId': { isOpenToGuests: true, ...one },
  'PUT workspaces/:workspaceAllId/activities/:activityAllId': { body: { message }, ...one },
  'DELETE workspaces/:workspaceAllId/activities/:activityAllId': one,
  'POST workspaces/:workspaceAllId/activities/:activityAllId/reactions': { body: reacts.payload, ...one },
  'DELETE workspaces/:workspaceAllId/activities/:activityAllId/reactions': { query: { emoji }, ...one },

  'GET lists/:listAllId/entries/:entryAllId/activities': { query: ofEntry, ...page },
  'GET lists/:listAllId/activities': { query: ofList, ...page },
  'GET workspaces/:workspaceAllId/activities': { query: ofWorkspace, ...page },
  'GET users/me/activities': { query: ofUser, answer: page.answer },
  'GET organizations/:organizationId/activities': { query: paging, answer: page.answer },
  'POST latest-activities': { body: latest, answer: type<LatestActivities>() },
  'POST lists/:listAllId/activities/sync': changedSince,
  'POST workspaces/:workspaceAllId/activities/sync': changedSince,
})

export const activityLoaders = loaders({
  LIST_ENTRY: {
    loadActivities: { params: { ...ofEntry, loadFromCache }, result: page.answer },
  },
  LIST: {
    loadActivities: { params: { ...ofList, loadFromCache }, result: page.answer },
    loadCommentUsingAllId: { params: { activityAllId: { type: ['string', 'number'] } }, result },
  },
  WORKSPACE: { loadActivities: { params: { ...ofWorkspace, loadFromCache }, result: page.answer } },
  ORGANIZATION: { loadActivities: { params: { ...paging, loadFromCache }, result: page.answer } },
  CURRENT_USER: {
    loadActivities: {
      params: { ...ofUser, loadFromCache, abortKey: { type: ['string', 'null'], default: null } },
      result: page.answer,
    },
    /** What the comments of one chat carry, as far as they are held here. */
    loadActivityEnrichments: {
      params: {
        workspaceId: { type: ['number', 'null', 'absent'] },
        listId: { type: ['number', 'null', 'absent'] },
        listEntryUUID: { type: ['string', 'null', 'absent'] },
        enrichmentTypes: { type: ['array', 'absent'] },
      },
      result: type<Enrichment[]>(),
    },
    loadLatestActivities: {
      params: { ...latest, listEntryIdentifiers: { type: ['array', 'absent'] } },
      result: type<LatestActivities>(),
    },
    luceneSearchComments: {
      params: { ...ofUser, loadFromCache, query: { type: ['object', 'null', 'absent'] } },
      result: type<Activity[]>(),
    },
  },
})

export const activityCommands = commands({
  /** A phone's notice brings the activities along that it tells of. */
  handlePushNotificationData: {
    params: { activities: { type: ['array', 'absent'] }, notifications: { type: ['array', 'absent'] } },
    result: type<null>(),
  },
})

declare module '#contract/define' {
  interface Resources {
    ACTIVITIES: Readonly<Record<string, Activity>>
    LIST_ACTIVITY: Activity
    LIST_ENTRY_ACTIVITY: Activity
    /** The workspace's own, without those of its lists. */
    ACTIVITIES_PER_WORKSPACE: Readonly<Record<string, Activity>>
    WORKSPACE_ACTIVITY: Activity
    /** The server alone has these. */
    ORGANIZATION_ACTIVITY: Activity
  }
  interface ResourceIdentifiers extends ActivityResources {}
  interface Actions extends ActivityActions {}
  interface Requests extends ActivityRequests {}
  interface Commands extends ActivityCommands {}
  interface LoaderAreas {
    activities: typeof activityLoaders
  }
}
type ActivityResources = typeof activityResources
type ActivityActions = typeof activityActions
type ActivityRequests = typeof activityRequests
type ActivityCommands = typeof activityCommands
