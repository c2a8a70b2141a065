/** How the copy of lists and workspaces on a device is brought up to date, by marks that tell how far it has come. */
import { commands, integer, requests, resources, string, type } from '#contract/define'
import type { ListEntry } from '#contract/entries'
import { ids } from '#contract/values'

/** The place after the last record that was copied. */
export interface Watermark {
  id: number
  updated_at: string
}

/**
 * Tells a copy from the one that takes its place. The time alone does not: servers name whole seconds. Copies of earlier
 * versions have no more.
 */
export interface CopyIdentity {
  copyUuid?: string
  created_at?: string
}

/** What may be chosen for a copy. */
export interface CopyOptions {
  activitiesFilter?: number
  /** Nobody asked for it: it goes when it is no longer wanted, and is given up when the list is long. */
  wasCreatedAutomatically?: boolean
}

interface PlaceSynchronization extends CopyIdentity, CopyOptions {
  last_completed_at?: string | null
  /** From then on it can be used offline. */
  wasSynchronizedAtLeastOnce?: boolean
  error?: object | null
  nextActivitiesWatermark?: Watermark
  nextViewWatermark?: string
}

export interface ListSynchronization extends PlaceSynchronization {
  listId: number
  /** Another one than before: the copy starts over. */
  syncId?: string
  /** The person doesn't want this list here: nothing but this mark is kept. */
  deactivated_at?: string
  nextWatermark?: Watermark
  /** By the device's clock: all that had changed by then is here. The watermark stands still where nothing has. */
  entries_read_at?: string
  nextDeletedEntriesWatermark?: Watermark
  nextElementWatermark?: string
  nextCategorySortOrderWatermark?: string
  nextFilterWatermark?: string
  nextRecurrenceRuleWatermark?: string
  nextListAccessesWatermark?: string
  references?: string | null
}

export interface WorkspaceSynchronization extends PlaceSynchronization {
  workspaceId: number
  nextWorkspaceAccessesWatermark?: string
}

/** When something of each kind last changed; null: there is nothing of it. */
interface PlaceTimes {
  views: string | null
  activities: string | null
  comments: string | null
  chatActivities: string | null
  privateChatActivities: string | null
}
export interface ListTimes extends PlaceTimes {
  listEntries: string | null
  deletedListEntries: string | null
  listElements: string | null
  categorySortOrders: string | null
  filters: string | null
  recurrenceRules: string | null
  listAccesses: string | null
  /**
   * Stands for what this person may see of the lists to which entries refer: another text, and entries show other titles
   * there. Null where they refer to none.
   */
  references: string | null
  listEntryCount: number
  syncId?: string
}
export interface WorkspaceTimes extends PlaceTimes {
  accesses: string | null
}

/** Of what belongs to a person. Another text than before says that something of that kind has changed. */
export type UserResourceTimes = Record<
  | 'accesses'
  /** The lists, workspaces and organizations that were shared with the person. */
  | 'places'
  | 'workspaces'
  | 'lists'
  | 'automations'
  | 'userViews'
  | 'userTags'
  | 'userTagAssignments'
  | 'notifications'
  /** The names and pictures of others. */
  | 'people'
  /** Another one than before: an older state of the server was restored, and every copy starts over. */
  | 'era',
  string | null
>

/** One list or workspace in a run, by its key: "list-7" or "workspace-7". */
export interface SyncItem {
  key: string
  listId?: number
  workspaceId?: number
}
export interface SyncStatus {
  inProgress: boolean
  current: readonly SyncItem[]
  todo: readonly SyncItem[]
  done: readonly SyncItem[]
  failed: readonly SyncItem[]
}

export const synchronizationResources = resources({
  LIST_SYNCHRONIZATION: { listId: integer },
  WORKSPACE_SYNCHRONIZATION: { workspaceId: integer },
})

export const optionalWatermark = { type: ['object', 'absent'], fields: { id: integer, updated_at: string } } as const

interface GoneEntry {
  listId: number
  uuid: string
  /** Who asks had just made it, and somebody else, or an automation, took it from their sight. */
  isTakenFromAuthor?: boolean
}

const page = {
  watermark: optionalWatermark,
  limit: { type: 'number', default: 5000, customCheck: Number.isSafeInteger },
  excludeDeprecatedBefore: { type: ['string', 'absent'] },
} as const
export const synchronizationRequests = requests({
  'GET users/me/resources-updated-at': { answer: type<Partial<UserResourceTimes>>() },
  /** A list that is missing or null is no longer for this person: the copy goes. */
  'POST multiple-lists/updated-at': { body: { listIds: ids }, answer: type<Record<number, ListTimes | null>>() },
  'POST multiple-workspaces/updated-at': {
    body: { workspaceIds: ids },
    answer: type<Record<number, WorkspaceTimes | null>>(),
  },
  'POST lists/:listAllId/entries/sync': {
    body: {
      ...page,
      /** Leaves out those that refer to no entry of another list. */
      onlyReferring: { type: ['boolean', 'absent'] },
    },
    /**
     * `syncId`: what this person saw of the list at that moment, and `references`: the sight of other lists by which
     * their titles stand in these entries; both as in the times.
     */
    answer: type<{
      listEntries: ListEntry[]
      nextWatermark: Watermark | null
      syncId?: string
      references?: string | null
    }>(),
  },
  'POST lists/:listAllId/deleted-entries/sync': {
    body: { watermark: optionalWatermark, excludeDeletedBefore: { type: ['string', 'absent'] } },
    answer: type<{ listEntries: GoneEntry[]; nextWatermark: Watermark | null }>(),
  },
})

export const synchronizationCommands = commands({
  /** Keeps a list on this device, or no longer. */
  activateListSyncForList: { params: { listId: integer }, result: type<null>() },
  deactivateListSyncForList: { params: { listId: integer }, result: type<null>() },
  getSyncStatus: { result: type<SyncStatus>() },
  triggerListSynchronization: { params: { listId: integer }, result: type<null>() },
  startBackgroundSynchronization: { result: type<null>() },
  triggerBackgroundSynchronization: { result: type<null>() },
})

declare module '#contract/define' {
  interface Resources {
    /** As they were when all of it had come here. */
    USER_RESOURCES_SYNC_TIMESTAMPS: Partial<UserResourceTimes>
    /** What went wrong while no page was open. The next one tells it. */
    UNHEARD_ERRORS: readonly StoreEvents['workerError'][]
    LIST_SYNCHRONIZATIONS: Readonly<Record<number, ListSynchronization>>
    LIST_SYNCHRONIZATION: ListSynchronization
    WORKSPACE_SYNCHRONIZATIONS: Readonly<Record<number, WorkspaceSynchronization>>
    WORKSPACE_SYNCHRONIZATION: WorkspaceSynchronization
  }
  interface ResourceIdentifiers extends SynchronizationResources {}
  interface Requests extends SynchronizationRequests {}
  interface Commands extends SynchronizationCommands {}
  interface StoreEvents {
    syncStatusChanged: { syncStatus: SyncStatus }
    listSynchronizationChanged: { listId: number; synchronization?: ListSynchronization }
    workspaceSynchronizationChanged: { workspaceId: number; synchronization?: WorkspaceSynchronization }
  }
}
type SynchronizationResources = typeof synchronizationResources
type SynchronizationRequests = typeof synchronizationRequests
type SynchronizationCommands = typeof synchronizationCommands
