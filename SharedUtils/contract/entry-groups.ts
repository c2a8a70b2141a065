/**
 * How many entries there are of each kind, and the sum of a field over them: all that charts and figures need to know of
 * many entries.
 */
import { integer, loaders, requests, type } from '#contract/define'
import { type FilterTree, filter } from '#contract/entries'

/**
 * What tells entries apart. `field`: their categories or people; with `isShared` each gets its part of the sum. `taskStatus`: how urgent they are. `day`: each day from
 * `from` to `to` that their date touches. `due`: in broad terms, when their date is.
 */
export type Grouping =
  | { by: 'field'; elementId: number; isShared?: boolean }
  | { by: 'taskStatus'; dateElementId?: number | null; stageElementId?: number | null }
  | { by: 'day'; elementId: number; from: string; to: string }
  | { by: 'due'; elementId: number }

export interface GroupSource {
  listId: number
  filter?: FilterTree | null
  /** One level after the other; without any, all entries are one group. */
  groupBy?: readonly Grouping[]
  /** A number field. */
  sumOf?: number | null
  /** Counts for entries without a number. */
  usually?: number
}

/** Null: the entry has no value there. */
export type GroupKey = number | string | null
/** An entry with several values stands in each of their groups. */
export interface EntryGroup {
  /** One for each level. */
  keys: GroupKey[]
  count: number
  sum: number
}
/** By list. Those that the reader may not see are missing. */
export type EntryGroups = Record<number, EntryGroup[]>

const optionalId = { type: ['number', 'null', 'absent'] } as const
const isDay = (day?: string) => day === undefined || /^\d{4}-\d\d-\d\d$/.test(day)
const day = { type: ['string', 'absent'], customCheck: isDay } as const
/** In milliseconds: each day becomes a group. */
const maxRangeMs = 1000 * 86_400_000
const isRange = (from: string, to: string) => Date.parse(to) - Date.parse(from) <= maxRangeMs
const isGrouping = ({ by, elementId, from, to }: Partial<Extract<Grouping, { by: 'day' }>>) =>
  (by as string) === 'taskStatus' ||
  (elementId !== undefined &&
    (['field', 'due'].includes(by as string) ||
      (by === 'day' && from !== undefined && to !== undefined && isRange(from, to))))
const grouping = {
  type: 'object',
  fields: {
    by: { type: 'string' },
    elementId: optionalId,
    dateElementId: optionalId,
    stageElementId: optionalId,
    isShared: { type: ['boolean', 'absent'] },
    from: day,
    to: day,
  },
  customCheck: isGrouping,
} as const
const isEachListOnce = (sources: readonly { listId: number }[]) =>
  new Set(sources.map(({ listId }) => listId)).size === sources.length

const question = {
  sources: {
    type: 'array',
    items: {
      type: 'object',
      fields: {
        listId: integer,
        filter: { ...filter, type: ['object', 'null', 'absent'], default: undefined },
        groupBy: { type: ['array', 'absent'], items: grouping, max: 6 },
        sumOf: optionalId,
        usually: { type: ['number', 'absent'] },
      },
    },
    max: 2000,
    customCheck: isEachListOnce,
  },
} as const

export const entryGroupRequests = requests({
  'POST users/me/entries/groups': { isOpenToGuests: true, body: question, answer: type<EntryGroups>() },
})
export const entryGroupLoaders = loaders({
  GLOBAL_ENTRIES: { loadGroups: { params: question, result: type<EntryGroups>() } },
})

declare module '#contract/define' {
  interface Requests extends EntryGroupRequests {}
  interface LoaderAreas {
    entryGroups: typeof entryGroupLoaders
  }
}
type EntryGroupRequests = typeof entryGroupRequests
