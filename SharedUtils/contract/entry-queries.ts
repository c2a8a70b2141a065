/** What views ask about the entries of one list besides pages: boards, sums, searches, and what has changed of late. */
import type { Activity } from '#contract/activities'
import { commands, integer, loaders, requests, type } from '#contract/define'
import { amount, filter, flag, type ListEntry, orderBy } from '#contract/entries'
import type { ListElement } from '#contract/lists'
import { anyJson, uuids } from '#contract/values'

export interface Counts {
  total: number
  filteredTotal: number
}
export interface ListViewData {
  listEntries: ListEntry[]
  countData: Counts
  countDataPerGroup?: { todo: Counts; done: Counts }
}

/** The ids that make up a column or a section, under the value key of its field. */
export type Combination = { [key: `${string}_${'categories' | 'persons'}`]: number[] }
export type CountRecord = Counts & Combination
export type SumRecord = { aggregation: number; filteredAggregation: number } & Combination
export interface KanbanAggregations {
  kanbanCountData: Counts & {
    totalPerColumn: CountRecord[]
    totalPerSection: CountRecord[]
    totalPerCell: CountRecord[]
  }
  kanbanAggregationData: {
    aggregationsPerColumn: SumRecord[]
    aggregationsPerSection: SumRecord[]
    aggregationsPerCell: SumRecord[]
  }
}
export interface KanbanData extends KanbanAggregations {
  /** Cell after cell. */
  kanbanData: ListEntry[]
  elementX: ListElement
  elementY: ListElement | null
  kanbanSortedCategoryIdsX: number[][]
  kanbanSortedCategoryIdsY: number[][]
}

/** Under `<uuid of the field>_number_agg` or `_agg`. Null: the least or greatest of no numbers. */
export type Aggregates = Record<string, number | null>
export interface TableAggregations extends Counts {
  aggregateBefore: Aggregates
  aggregateAfter: Aggregates
  aggregatePercent: Record<string, number>
}

/** Each record as it is now, in one of the lists. */
export interface Delta<T> {
  created?: T[]
  updated?: T[]
  deprecated?: T[]
}
export interface RecentChanges {
  /** Null: too many to name. `deleted` are gone for good, or out of this person's sight. */
  listEntriesDelta: (Delta<ListEntry> & { deleted?: { listId: number; uuid: string }[] }) | null
  listElementsDelta: Delta<ListElement> | null
  listActivitiesDelta: Delta<Activity> | null
}

const listPage = {
  filter,
  skip: amount(0),
  limit: amount(100),
  sort: { ...orderBy, type: ['array', 'object', 'null', 'absent'], default: undefined },
} as const
const board = {
  filter,
  elementIdX: integer,
  elementIdY: { type: ['number', 'null'], default: null },
  /** `elementId` names what is summed, `aggregateModus` how. */
  aggregateParams: { ...anyJson, type: ['object', 'null'], default: null },
} as const
const boardPage = { ...board, orderBy, skipPerCategory: amount(0), limitPerCategory: amount(100) } as const
const table = {
  /** From the uuid of a field to what is worked out of it; null for nothing. */
  aggregate: { type: 'object', default: {}, values: { type: ['string', 'number', 'null'] }, max: 1000 },
  filter,
  allowDeprecated: flag,
  onlyDeprecated: flag,
  excludeListEntryUUIDs: { ...uuids, type: ['array', 'absent'] },
} as const
const fromDate = { type: 'string', customCheck: (date: string) => !Number.isNaN(Date.parse(date)) } as const

export const entryQueryRequests = requests({
  'POST lists/:listAllId/entries/filter/list': {
    isOpenToGuests: true,
    body: { ...listPage, taskStyle: flag },
    answer: type<ListViewData>(),
  },
  'POST lists/:listAllId/entries/filter/kanban': { isOpenToGuests: true, body: boardPage, answer: type<KanbanData>() },
  'POST lists/:listAllId/entries/filter/kanban-aggregations': {
    isOpenToGuests: true,
    body: board,
    answer: type<KanbanAggregations>(),
  },
  'POST lists/:listAllId/entries/filter/table-aggregations': {
    isOpenToGuests: true,
    body: table,
    answer: type<TableAggregations>(),
  },
  'GET lists/:listId/recently-changed-resources': {
    isOpenToGuests: true,
    query: { fromDate },
    answer: type<RecentChanges>(),
  },
})

/** `query` is a tree, as a parser makes it of a text in the lucene style. */
export const luceneQuestion = {
  query: { type: ['object', 'null', 'absent'] },
  limit: { type: ['number', 'null', 'absent'] },
} as const

export const entryQueryLoaders = loaders({
  LIST_ENTRIES: {
    loadForListView: {
      params: { ...listPage, taskData: { type: ['object', 'null', 'absent'] } },
      result: type<ListViewData>(),
    },
    loadForKanbanView: { params: boardPage, result: type<KanbanData>() },
    /** Takes the same as the board, but no order changes a count. */
    loadAggregationsForKanbanView: { params: { ...board, orderBy }, result: type<KanbanAggregations>() },
    loadAggregationsForTableView: { params: { ...table, loadFromCache: flag }, result: type<TableAggregations>() },
    /** Only a list that is kept on this device has any. */
    luceneSearch: { params: luceneQuestion, result: type<{ entries: ListEntry[] }>() },
    luceneSearchSubentries: {
      params: { ...luceneQuestion, restrictToEntryUUIDs: { type: ['array', 'null', 'absent'] } },
      result: type<{ entries: ListEntry[]; matchedEntries?: Record<string, ListEntry[]> }>(),
    },
  },
})

export const entryQueryCommands = commands({
  /** For a list that is not kept on this device. `fromDate` is read off the device's own clock. */
  updateRecentlyChangedResourcesOfList: { params: { listId: integer, fromDate }, result: type<null>() },
})

declare module '#contract/define' {
  interface Requests extends EntryQueryRequests {}
  interface Commands extends EntryQueryCommands {}
  interface LoaderAreas {
    entryQueries: typeof entryQueryLoaders
  }
}
type EntryQueryRequests = typeof entryQueryRequests
type EntryQueryCommands = typeof entryQueryCommands
