/**
 * The entries of many lists at once: search, personal views, calendars, and the figures of home screens and dashboards.
 */
import { countBy } from 'es-toolkit'
import { integer, loaders, requests, string, type } from '#contract/define'
import { abortKey, amount, type FilterTree, filter, flag, type ListEntry, orderBy } from '#contract/entries'
import { luceneQuestion } from '#contract/entry-queries'
import type { Category, List, ListElement, Workspace } from '#contract/lists'
import { ids, uuids } from '#contract/values'
import type { VirtualOccurrence } from '#shared/recurrence/rule'
import type { OrderBy } from '#shared/sorting/sorting-handler'

export interface ListSource {
  listId: number
  filter?: FilterTree | null
  orderBy?: OrderBy
}
export interface CalendarSource {
  listId: number
  /** The field that places the list's entries. */
  dateElementId: number
  filter?: FilterTree | null
  color?: string | null
  visible?: boolean
}
export interface CalendarRange {
  start: Date | string | number
  end: Date | string | number
}

export interface EntriesOfSources {
  filteredTotal: number
  listEntries: ListEntry[]
}
export interface SearchResult {
  thereAreMoreResults: boolean
  listEntries: ListEntry[]
  lists?: List[]
  listElements?: ListElement[]
  /** Of each list, in the same order. */
  workspaces?: Workspace[]
  /** Without a connection: they are not on this device, and were not searched. */
  missingListIds?: number[]
}
export interface FoundPages {
  /** The top entry of each page. */
  entries: ListEntry[]
  lists: List[]
  /** By list, then by the uuid of the top entry. */
  matchedEntries: Record<number, Record<string, ListEntry[]>>
  elements: Record<number, Record<string, ListElement>>
}
/** By YYYY-MM-DD in the reader's zone. A day without entries is missing. */
export interface TotalsPerDay {
  listEntriesTotalPerDay: Record<string, number>
  listEntriesFilteredTotalPerDay: Record<string, number>
}
export interface CalendarData extends Partial<TotalsPerDay> {
  listEntries: ListEntry[]
  virtualOccurrences?: VirtualOccurrence[]
}

/** Only a list on this device has figures. */
export interface FormsStatistics {
  listId: number
  users?: number
  groups?: number
  formViews: number
  /** Of the first of them, as addresses have it. */
  formViewId: string | undefined
  entries?: number
  lastUpdated?: string | undefined
}
export interface TaskBucket {
  total: number
  open: number
  overdue: number
}
export interface TodosStatistics {
  byListId: Record<number, TaskBucket>
  byViewType: Record<number, TaskBucket>
}
export interface NotebookStatistics {
  id: number
  created: string | undefined
  name: string
  updated?: string
  updatedBy?: string | null
  numberOfPages: number
  numberOfTasks: number
  numberOfDoneTasks: number
  pagesPreview: string
  wasSynchronizedAtLeastOnce: boolean
}
export interface Workloads {
  total: number
  totalWorkload: number
  totalDone: number
  totalWorkloadDone: number
}
export interface WorkloadsInTime extends Workloads {
  today: Workloads
  week: Workloads
}
export interface ProjectAggregations {
  total: number
  totalWorkload: number
  /** By the id of the stage; -1 for entries without one. */
  totalPerCategory: Record<number, number>
  totalWorkloadPerCategory: Record<number, number>
}
export interface ProjectsAggregations extends WorkloadsInTime {
  assignedToMe: WorkloadsInTime
  byListId: Record<number, ProjectAggregations>
}
/** A category, and the list whose field has it. */
export interface CategoryOfList extends Category {
  listId: number
}
export interface CountedValue {
  id: number | string | null
  name: string | null
  count: number
}
export interface CountedList extends Pick<List, 'id' | 'shortId' | 'name'> {
  count: number
  perElement: Record<number, Pick<ListElement, 'id' | 'name'> & { perValue: Record<string, CountedValue> }>
}

const optionalFilter = { ...filter, type: ['object', 'null', 'absent'], default: undefined } as const
const optionalOrder = { ...orderBy, type: ['array', 'object', 'null', 'absent'], default: undefined } as const
/** Each list is read once for each of its sources. */
const maxSources = 2000
const maxSourcesPerList = 20
const isSpread = (given: readonly { listId: number }[]) =>
  Object.values(countBy(given, ({ listId }) => listId)).every(count => count <= maxSourcesPerList)
const sources = {
  type: 'array',
  items: { type: 'object', fields: { listId: integer, filter: optionalFilter, orderBy: optionalOrder } },
  max: maxSources,
  customCheck: isSpread,
} as const
const calendarSources = {
  type: 'array',
  default: [],
  items: { type: 'object', fields: { listId: integer, dateElementId: integer, filter: optionalFilter } },
  max: maxSources,
  customCheck: isSpread,
} as const

/** Of the years that dates can have, wherever the reader is. */
const [earliest, latest] = [Date.parse('0001-01-01'), Date.parse('+010000-01-02')]
const isMoment = (given: unknown) => {
  const moment = new Date(given as string).getTime()
  return given != null && moment >= earliest && moment <= latest
}
const moment = { type: 'string', customCheck: isMoment } as const
const range = {
  type: 'object',
  customCheck: ({ start, end }: CalendarRange) => isMoment(start) && isMoment(end),
} as const
const optionalIds = { ...ids, type: ['array', 'null', 'absent'] } as const
const yes = { type: 'boolean', default: true } as const

const search = {
  query: string,
  /** Without it all lists; an empty one names none. */
  listIds: { ...ids, type: ['array', 'absent'] },
  preferredListIds: { ...ids, default: [] },
  searchInArchive: flag,
  searchInAllApps: flag,
  excludeListEntryUUIDs: { ...uuids, default: [] },
  includeRelatedLists: yes,
  includeRelatedWorkspaces: yes,
  includeRelatedListElements: yes,
  limit: amount(20),
  skip: amount(0),
} as const
const page = { skip: amount(0), limit: amount(1000) } as const
const pageOfSources = { sources, query: { type: ['string', 'null'], default: null }, ...page } as const
/** Entries with any of these of the reader's tags; without them, with any tag at all. */
const tagged = { tagIds: optionalIds, filter, ...page } as const
const days = { sources: calendarSources, dateFrom: moment, dateTo: moment } as const
const pageOfDays = { limitPerDay: amount(1000), skipPerDay: amount(0) } as const

export const globalEntryRequests = requests({
  'GET entries/search': { query: search, answer: type<SearchResult>() },
  'POST users/me/entries': { isOpenToGuests: true, body: pageOfSources, answer: type<EntriesOfSources>() },
  'POST users/me/entries/tags': { body: tagged, answer: type<EntriesOfSources>() },
  'POST users/me/entries/assigned-to/:assignedToUserAllId': { body: page, answer: type<EntriesOfSources>() },
  'POST users/me/entries/calendar': {
    isOpenToGuests: true,
    body: { ...days, ...pageOfDays },
    answer: type<Required<CalendarData>>(),
  },
  'POST users/me/entries/calendar-aggregations': { isOpenToGuests: true, body: days, answer: type<TotalsPerDay>() },
})

const lucene = { ...luceneQuestion, restrictToListIds: optionalIds } as const
export const globalEntryLoaders = loaders({
  GLOBAL_ENTRIES: {
    search: { params: { ...search, loadFromCache: flag, abortKey }, result: type<SearchResult>() },
    luceneSearch: { params: lucene, result: type<{ entries: ListEntry[]; lists: List[] }>() },
    luceneSearchSubentries: { params: lucene, result: type<FoundPages>() },
    load: { params: { ...pageOfSources, abortKey }, result: type<EntriesOfSources>() },
    loadAll: { params: { sources, abortKey }, result: type<EntriesOfSources>() },
    loadForTagsView: { params: tagged, result: type<EntriesOfSources>() },
    loadForAssignmentsView: {
      params: { assignedToUserAllId: { type: ['string', 'number'] }, ...page },
      result: type<EntriesOfSources>(),
    },
    loadForCalendarView: { params: { range, sources: calendarSources, ...pageOfDays }, result: type<CalendarData>() },
    loadAggregationsForCalendarView: { params: { range, sources: calendarSources }, result: type<TotalsPerDay>() },

    // These know only what is on this device.
    loadStatisticsForFormsApp: { result: type<Record<number, FormsStatistics>>() },
    loadStatisticsForTodosApp: { result: type<TodosStatistics>() },
    loadStatisticsForQuillbrookApp: { result: type<Record<number, NotebookStatistics>>() },
    loadAggregationsForProjectsDashboard: {
      params: { sources: { type: 'array' }, defaultWorkload: { type: ['number', 'null', 'absent'] } },
      result: type<ProjectsAggregations>(),
    },
    loadAggregationsForRecruitingDashboard: {
      result: type<Record<number, { perList: Record<number, CountedList> }>>(),
    },
    loadCategoriesByElementResourceRole: {
      params: { listIds: optionalIds },
      result: type<{ stage: CategoryOfList[]; tags: CategoryOfList[] }>(),
    },
  },
})

declare module '#contract/define' {
  interface Requests extends GlobalEntryRequests {}
  interface LoaderAreas {
    globalEntries: typeof globalEntryLoaders
  }
}
type GlobalEntryRequests = typeof globalEntryRequests
