/**
 * The entries of a list: their records, every change that people make to them, and what the server answers about them.
 */
import { type Based, based, basedAsBefore } from '#contract/base'
import { actions, carries, integer, largeBody, loaders, requests, resources, string, type } from '#contract/define'
import type { Stored } from '#contract/lists'
import { anyJson, ids, maxEntriesPerRequest, uuid, uuids } from '#contract/values'
import type { ValueKey } from '#shared/elements/element-categories'
import { isFilterTree } from '#shared/filters/check-tree'

/** A short copy of an entry, kept inside entries that refer to it. */
export interface EntryReference {
  id?: number
  uuid: string
  shortId?: string
  listId: number
  displayString?: string | null
  deprecated_at?: string | null
  /** Instead of the rest, where the reader may not see the entry. With `deprecated_at` only because its list is archived. */
  ACCESS_DENIED?: true
}

export interface Checklist {
  uuid: string
  name: string
  items: { text: string; checked: boolean }[]
  shouldCheckedItemsBeHidden?: boolean
}

/** What a user made of the checklists that they saw. A plain list of checklists replaces whatever is there. */
export interface ChecklistsChange extends Based<Checklist[]> {
  checklists: Checklist[]
}

/** Each value of an entry stands under `<uuid of the field>_<value key>`. */
export interface EntryValueTypes {
  text: string | null
  searchText: string | null
  textType: 'plain' | 'html' | 'markdown' | null
  number: number | null
  numberText: string | null
  link: string | null
  /** YYYY-MM-DD while `hasTime` is false, else a moment in UTC. */
  date: string | null
  endDate: string | null
  hasTime: boolean | null
  duration: string | null
  checked: boolean | null
  categories: number[] | null
  categories_sort: object[] | null
  persons: number[] | null
  persons_sort: object[] | null
  files: number[] | null
  filesData: object[] | null
  references: string[] | null
  references_sort: EntryReference[] | null
  references_count: number | null
  references_parents: string[] | null
  references_parents_sort: EntryReference[] | null
  parents: string[] | null
  path: string | null
  sortOrder: number | null
  connected: boolean | null
  tags: Record<string, { type?: string; text?: string; lag?: string }> | null
  milestone: boolean | null
  value: unknown
  valueErrorMessage: string | null
}
export type EntryValues = { [Key in ValueKey as `${string}_${Key}`]?: EntryValueTypes[Key] }

/** Of an editor that began with these values: what others have done since then stays. */
export interface SeenTexts {
  seen?: EntryValues
}
/** New values of an entry. */
export type EntryChange = EntryValues & Based<EntryValues>

export interface EntryRecord extends Stored {
  listId: number
  /** The text of the list's primary text field. */
  displayString?: string | null
  /** The place in the order made by hand. Servers send decimal texts too: read it with `sortOrderOf`. */
  sortOrder: number | string
  checklists?: Checklist[]
  comment_count?: number
  created_by?: number | null
  updated_by?: number | null
  deprecated_by?: number | null
  created_by_displayname?: string | null
  updated_by_displayname?: string | null
  deprecated_by_displayname?: string | null
  originProvider?: string | null
  originData?: object | null
  origin_created_at?: string | null
  origin_updated_at?: string | null
  /**
   * Of an archived one: it goes on there. The values of `leftFields` did not go along, since whoever moved it could not see
   * them, or the field that would have taken them.
   */
  movedTo?: { listId: number; uuid: string; leftFields?: string[] } | null
  occurrence?: { id?: number; ruleId: number; sequence: number; date: string; state?: string | null } | null
}
/** Taken out of what people send: an entry would pass for a part of somebody else's series. */
export const serverFieldsOfEntries = ['occurrence', 'movedTo'] as const satisfies (keyof EntryRecord)[]
export type ListEntry = EntryRecord & EntryValues
/** What a person gives for a new entry; everything else is worked out. */
export type NewEntry = Partial<EntryRecord> & EntryValues

export const sortOrderOf = ({ sortOrder }: { sortOrder?: number | string }): number => Number(sortOrder ?? 0)

/** The entries of one list. No order is promised. */
export interface EntryMap {
  readonly size: number
  get(uuid: string): ListEntry | undefined
  values(): IterableIterator<ListEntry>
}

/** A tree of conditions; its inner form belongs to the filters. */
export type FilterTree = object
export const isFilter = (filter: unknown): boolean => filter == null || isFilterTree(filter)
/** What an entry holds is checked against the fields of its list. */
const newEntries = { type: 'array', items: anyJson, max: maxEntriesPerRequest } as const
/** Which entries an action means: those named, or with the flag all that match the filter but those named. */
const selection = {
  listEntryUuids: { ...uuids, max: maxEntriesPerRequest },
  filter: { type: ['object', 'null', 'absent'], isAnyJson: true, customCheck: isFilter },
  /** Beside a flag or a filter, what others have made or changed since is not meant. */
  ...basedAsBefore,
} as const
export const flag = { type: 'boolean', default: false } as const

/** A link or a password can give a guest any role in a list: what they may is checked with each of these. */
const isOpenToGuests = true
const entryIdentifiers = { listId: integer, uuid } as const
const listIdentifiers = { listId: integer } as const
/** Absent: the last child. Null: the first. Else right after this child. */
const beforeAnchorUuid = { ...uuid, type: ['string', 'null', 'absent'] } as const

export interface UpdatedEntry {
  entry: ListEntry
  /** Others that changed with it; null when there are too many to name and the list is to be loaded anew. */
  entries: ListEntry[] | null
  /** What somebody else had written in the same field without the person's knowledge, where the two could not be joined. */
  replacedText?: string
  /** The same for numbers, dates and the like, of which the later one stays: all values that such fields held before. */
  replacedValues?: Partial<ListEntry>
}
/** One of many that a value was set for. */
export type ChangedInBulk = ListEntry & Pick<UpdatedEntry, 'replacedValues'>
/** An entry of which a change has replaced something. */
export type ReplacedInEntry = Pick<ListEntry, 'listId' | 'uuid' | 'displayString'> &
  Pick<UpdatedEntry, 'replacedText' | 'replacedValues'>

const isDirection = (given?: string | null) => given == null || ['asc', 'desc'].includes(given.toLowerCase())
const column = { type: ['string', 'null', 'absent'], max: 200 } as const
/** One way to sort, as it comes from outside. */
const criterion = {
  type: 'object',
  fields: {
    column,
    elementId: { type: ['number', 'null', 'absent'] },
    elementShortId: column,
    direction: { type: ['string', 'null', 'absent'], customCheck: isDirection },
  },
} as const
const maxCriteria = 50
const onEntry = { isOpenToGuests, resource: 'LIST_ENTRY' } as const
const onEntries = { isOpenToGuests, resource: 'LIST_ENTRIES' } as const

export const entryActions = actions({
  CREATE_LIST_ENTRY: { ...onEntry, anyPayload: type<NewEntry>(), result: type<ListEntry>() },
  SUBMIT_LIST_ENTRY_FORM: {
    ...onEntry,
    payload: {
      entry: anyJson,
      formViewId: { type: ['number', 'string'] },
    },
    result: type<ListEntry>(),
  },
  CREATE_LIST_ENTRIES_BULK: { ...onEntries, payload: { entries: newEntries }, result: type<ListEntry[]>() },
  CREATE_SUBENTRY: {
    ...onEntry,
    payload: { subentry: anyJson, listElementUuid: uuid, beforeAnchorUuid },
    result: type<{ parentEntry: ListEntry; subentry: ListEntry }>(),
  },
  CREATE_SUBENTRIES_BULK: {
    ...onEntry,
    payload: {
      subentryWrappers: { ...newEntries, items: { ...anyJson, type: ['object', 'null'] } },
      listElementUuid: uuid,
      beforeAnchorUuid,
    },
    result: type<{ parentEntry: ListEntry; subentries: ListEntry[] }>(),
  },
  UPDATE_LIST_ENTRY: {
    ...onEntry,
    anyPayload: type<EntryChange & { updated_at?: string }>(),
    result: type<UpdatedEntry>(),
  },
  UPDATE_CHECKLISTS_OF_LIST_ENTRY: {
    ...onEntry,
    anyPayload: type<Checklist[] | ChecklistsChange>(),
    result: type<ListEntry>(),
  },
  CONVERT_CHECKLIST_OF_LIST_ENTRY_TO_SUBENTRIES: {
    ...onEntry,
    payload: { checklistUuid: string, listElementUuid: uuid },
    result: type<ListEntry>(),
  },
  DEPRECATE_LIST_ENTRY: {
    ...onEntry,
    payload: { deprecated_at: { type: ['string', 'absent'] }, removeEntriesFromReferences: flag },
    result: type<UpdatedEntry>(),
  },
  RESTORE_LIST_ENTRY: { ...onEntry, payload: {}, result: type<UpdatedEntry>() },
  DELETE_LIST_ENTRY: { ...onEntry, payload: {}, result: type<{ listId: number; uuid: string }>() },
  REORDER_LIST_ENTRY: {
    ...onEntry,
    payload: {
      beforeAnchorUuid,
      /** Where the anchor stood, in case that it is deleted meanwhile. */
      anchorSortOrder: { type: ['number', 'absent'] },
      /** Instead of an anchor, where its new neighbours may be of other lists. */
      sortOrder: { type: ['number', 'absent'] },
      shouldBeLastInGroup: { type: ['boolean', 'absent'] },
      elementIdX: { type: ['number', 'null', 'absent'] },
      valuesX: { ...ids, type: ['array', 'null', 'absent'] },
      elementIdY: { type: ['number', 'null', 'absent'] },
      valuesY: { ...ids, type: ['array', 'null', 'absent'] },
      /** Of an undo: what its person had made of these values. Where others have moved the entry since, it stays. */
      ...basedAsBefore,
    },
    result: type<UpdatedEntry>(),
  },
  UPDATE_PATH_OF_LIST_ENTRY: {
    ...onEntry,
    payload: {
      elementAllId: { type: ['string', 'number'] },
      beforeAnchorAllId: { type: ['string', 'number', 'null', 'absent'] },
      /** The entries above the anchor, from the top down, in case that it is deleted meanwhile. */
      anchorParents: { ...uuids, type: ['array', 'absent'] },
      targetDepth: integer,
      connected: { type: ['boolean', 'null', 'absent'] },
      ...based,
    },
    result: type<{ entries: ListEntry[] }>(),
  },
  DEPRECATE_LIST_ENTRIES: {
    ...onEntries,
    payload: {
      ...selection,
      shouldDeleteAll: flag,
      removeEntriesFromReferences: flag,
      deprecatedAt: { type: ['string', 'absent'] },
    },
    result: type<ListEntry[]>(),
  },
  RESTORE_LIST_ENTRIES: {
    ...onEntries,
    payload: {
      ...selection,
      shouldRestoreAll: flag,
      /** By the uuid of an entry what its References fields get back: for those that let go of it when they were archived. */
      references: { type: ['object', 'absent'], values: anyJson, max: maxEntriesPerRequest },
    },
    result: type<ListEntry[]>(),
  },
  DELETE_LIST_ENTRIES: {
    ...onEntries,
    payload: { ...selection, shouldDeleteAll: flag },
    result: type<{ listId: number; uuid: string }[]>(),
  },
  MOVE_LIST_ENTRIES_TO_LIST: {
    ...onEntries,
    payload: {
      ...selection,
      targetListId: integer,
      shouldMoveAll: flag,
      /** From each entry to its copy in the other list. */
      listEntryUuidMap: { type: ['object', 'null', 'absent'], values: uuid, max: maxEntriesPerRequest },
      /** From field to field, by uuid. */
      suggestionsMap: { type: ['object', 'null', 'absent'], values: { ...uuid, type: ['string', 'null'] } },
      deprecateSourceEntries: flag,
    },
    result: type<ListEntry[]>(),
  },
  COPY_LIST_ENTRIES: {
    ...onEntries,
    payload: {
      ...selection,
      shouldCopyAll: flag,
      /** From each named entry to its copy. */
      listEntryUuidMap: { type: ['object', 'absent'], values: uuid, max: maxEntriesPerRequest },
    },
    result: type<ListEntry[]>(),
  },
  BULK_ACTION_LIST_ENTRIES: {
    ...onEntries,
    payload: {
      ...selection,
      listElementId: integer,
      bulkAction: {
        type: 'string',
        customCheck: (action: string) => ['set', 'add', 'remove', 'replace'].includes(action),
      },
      selectAll: flag,
      returnLimit: { type: 'number', default: 100 },
      value: { type: 'any' },
      replaceWith: { type: ['any', 'absent'] },
    },
    result: type<ChangedInBulk[]>(),
  },
  ADJUST_DATES_FOR_DEPENDENCIES: {
    ...onEntries,
    payload: {
      dateElementAllId: { type: ['string', 'number'] },
      dependencyElementAllId: { type: ['string', 'number'] },
      options: { ...anyJson, type: ['object', 'absent'] },
    },
    result: type<ListEntry[]>(),
  },
  SAVE_VOLATILE_LIST_SORT_ORDER: {
    ...onEntries,
    payload: {
      orderBy: { type: 'array', items: criterion, max: maxCriteria },
      /** Instead, for an undo: where the entries stood before, by their uuids. */
      places: { type: ['object', 'absent'], values: { type: 'number' }, max: maxEntriesPerRequest },
      ...based,
    },
    result: type<{ isSaved: true }>(),
  },
})

export const entryResources = resources({ LIST_ENTRY: entryIdentifiers, LIST_ENTRIES: listIdentifiers })

/** One way to sort: by a field or by a column that every entry has. */
export interface OrderCriterion {
  column?: string
  elementId?: number
  elementShortId?: string
  direction: 'asc' | 'desc' | 'ASC' | 'DESC'
}
export const orderBy = {
  type: ['array', 'object', 'null'],
  default: null,
  items: criterion,
  fields: criterion.fields,
  max: maxCriteria,
} as const
export const filter = { type: ['object', 'null'], default: null, isAnyJson: true, customCheck: isFilter } as const
/** How many to leave out, or to take. */
export const amount = <const Usual extends number>(usual: Usual) =>
  ({ type: 'number', default: usual, customCheck: (given: number) => Number.isInteger(given) && given >= 0 }) as const

/** Many entries, or long texts in them. */
const largeFromGuests = { ...largeBody, isOpenToGuests } as const
export const entryRequests = requests({
  'GET lists/:listAllId/entries/:entryAllId': { isOpenToGuests, answer: type<ListEntry>() },
  'POST lists/:listAllId/entries': { ...largeFromGuests, anyBody: type<NewEntry>(), answer: type<ListEntry>() },
  'POST lists/:listAllId/forms/:viewAllId/entries': {
    ...largeFromGuests,
    anyBody: type<NewEntry>(),
    answer: type<ListEntry>(),
  },
  'POST lists/:listAllId/entries-bulk': {
    ...largeFromGuests,
    anyBody: type<NewEntry[]>(),
    answer: type<ListEntry[]>(),
  },
  'POST lists/:listAllId/entries/:parentEntryAllId/elements/:elementAllId/subentries': {
    ...largeFromGuests,
    query: { beforeAnchorUuid: { type: ['string', 'absent'] } },
    anyBody: type<NewEntry>(),
    answer: entryActions.CREATE_SUBENTRY.result,
  },
  'POST lists/:listAllId/entries/:parentEntryAllId/elements/:elementAllId/subentries-bulk': {
    ...largeFromGuests,
    query: { beforeAnchorUuid: { type: ['string', 'absent'] } },
    anyBody: type<{ entry: NewEntry; targetDepth?: number }[]>(),
    answer: entryActions.CREATE_SUBENTRIES_BULK.result,
  },
  'PUT lists/:listAllId/entries/:entryAllId': {
    ...largeFromGuests,
    anyBody: type<EntryChange & { updated_at?: string }>(),
    answer: type<UpdatedEntry>(),
  },
  'PUT lists/:listAllId/entries/:entryAllId/checklists': {
    ...largeFromGuests,
    anyBody: type<Checklist[] | ChecklistsChange>(),
    answer: type<ListEntry>(),
  },
  'PUT lists/:listAllId/entries/:entryAllId/checklists/:checklistUuid/convert-to-subentries/:elementAllId': {
    isOpenToGuests,
    answer: type<{ listEntry: ListEntry }>(),
  },
  'PUT lists/:listAllId/entries/:entryAllId/path': {
    isOpenToGuests,
    ...carries(entryActions.UPDATE_PATH_OF_LIST_ENTRY),
  },
  'PUT lists/:listAllId/entries/:entryAllId/sort': { isOpenToGuests, ...carries(entryActions.REORDER_LIST_ENTRY) },
  'PUT lists/:listAllId/entries/:entryAllId/deprecate': {
    isOpenToGuests,
    ...carries(entryActions.DEPRECATE_LIST_ENTRY),
  },
  'PUT lists/:listAllId/deprecated-entries/:entryAllId/restore': { isOpenToGuests, answer: type<UpdatedEntry>() },
  'DELETE lists/:listAllId/deprecated-entries/:entryAllId': {
    isOpenToGuests,
    answer: entryActions.DELETE_LIST_ENTRY.result,
  },
  'PUT lists/:listAllId/entries-bulk/deprecate': {
    ...largeFromGuests,
    ...carries(entryActions.DEPRECATE_LIST_ENTRIES),
  },
  'PUT lists/:listAllId/entries-bulk/restore': { ...largeFromGuests, ...carries(entryActions.RESTORE_LIST_ENTRIES) },
  'PUT lists/:listAllId/entries-bulk/delete': { ...largeFromGuests, ...carries(entryActions.DELETE_LIST_ENTRIES) },
  'PUT lists/:listAllId/entries-bulk/copy': { ...largeFromGuests, ...carries(entryActions.COPY_LIST_ENTRIES) },
  'PUT lists/:listAllId/entries-bulk/move': { ...largeFromGuests, ...carries(entryActions.MOVE_LIST_ENTRIES_TO_LIST) },
  'PUT lists/:listAllId/entries/sort': { isOpenToGuests, ...carries(entryActions.SAVE_VOLATILE_LIST_SORT_ORDER) },
  'PUT lists/:listAllId/elements/:elementAllId/entries/filter/:bulkAction': {
    ...largeFromGuests,
    anyBody: type<object>(),
    answer: type<ChangedInBulk[]>(),
  },
  'PUT lists/:listAllId/dependencies/:dependencyElementAllId/dates/:dateElementAllId': {
    isOpenToGuests,
    anyBody: type<object>(),
    answer: type<ListEntry[]>(),
  },

  'POST lists/:listAllId/entries/filter': {
    isOpenToGuests,
    body: {
      filter,
      limit: amount(100),
      skip: amount(0),
      orderBy,
      allowDeprecated: flag,
      onlyDeprecated: flag,
      excludeListEntryUUIDs: { ...uuids, type: ['array', 'absent'] },
    },
    answer: type<ListEntry[]>(),
  },
  'POST lists/:listAllId/entries/filter/total': {
    isOpenToGuests,
    body: { filter, allowDeprecated: flag },
    answer: type<{ total: number; filteredTotal: number }>(),
  },
  'GET lists/:listAllId/entriesViaUUIDs': {
    isOpenToGuests,
    query: { uuids: { type: ['array', 'absent'], items: string }, allowDeprecated: flag },
    answer: type<ListEntry[]>(),
  },
  'GET lists/:listAllId/entries/search': {
    isOpenToGuests,
    query: { limit: amount(5), query: string, elementId: integer },
    answer: type<ListEntry[]>(),
  },
  'POST lists/:listAllId/filter/listEntryIds': {
    ...largeFromGuests,
    body: { listEntryIds: { ...ids, max: maxEntriesPerRequest }, filter },
    answer: type<number[]>(),
  },
})

const loadFromCache = flag
export const abortKey = { type: ['string', 'null'], default: null } as const
export const entryLoaders = loaders({
  LIST_ENTRIES: {
    load: {
      params: { ...entryRequests['POST lists/:listAllId/entries/filter'].body, loadFromCache },
      result: type<ListEntry[]>(),
    },
    /** All that match, page by page from one state of the list. A later call with the same key ends this one. */
    loadAll: { params: { filter, orderBy, loadFromCache, abortKey }, result: type<ListEntry[]>() },
    count: { params: { filter, allowDeprecated: flag }, result: type<{ total: number; filteredTotal: number }>() },
    loadViaUUID: { params: { uuids, allowDeprecated: flag }, result: type<ListEntry[]>() },
    loadEntryUsingAllId: { params: { listEntryAllId: { type: ['string', 'number'] } }, result: type<ListEntry>() },
    search: { params: { elementId: integer, query: string, limit: amount(5) }, result: type<ListEntry[]>() },
    applyFilter: { params: { listEntries: { type: 'array' }, filter }, result: type<ListEntry[]>() },
    tryToMatchFilter: {
      params: {
        listEntry: { type: 'object' },
        filter: { type: 'object', customCheck: isFilter },
        userId: { type: ['number', 'absent'] },
      },
      result: type<ListEntry>(),
    },
  },
  LIST_ENTRY: {
    load: { params: { loadFromCache: { type: ['boolean', 'absent'] } }, result: type<ListEntry>() },
  },
})

declare module '#contract/define' {
  interface Resources {
    LIST_ENTRIES: EntryMap
    LIST_ENTRY: ListEntry
  }
  interface ResourceIdentifiers extends EntryResources {}
  interface Actions extends EntryActions {}
  interface Requests extends EntryRequests {}
  interface LoaderAreas {
    entries: typeof entryLoaders
  }
}
type EntryResources = typeof entryResources
type EntryActions = typeof entryActions
type EntryRequests = typeof entryRequests
