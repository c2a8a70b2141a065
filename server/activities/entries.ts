/** What is recorded when entries change: an activity for each value, or one for all where many change at once. */
import { groupBy, mapValues } from 'es-toolkit'
import type { ActionName, ActionObject } from '#contract/define'
import type { ListEntry } from '#contract/entries'
import { type ActivityType, activityTypes } from '#shared/constants/data-model/activities'
import type { ResourceChange } from '../action'
import type { Cause } from '../consequences'
import type { HeldList } from '../entries/held-lists'
import { describeChecklists } from './checklists'
import { aboutElement, describeValueChange } from './entry-values'
import { aboutEntry, type NewActivity } from './records'
import { findReleased } from './released'

const { TYPE, CREATED_IN, BULK_ACTIONS } = activityTypes

export type ListEntryChange = ResourceChange & { resource: 'LIST_ENTRY' }
/** An activity that is to be added, with the changes of entries that it tells of. */
export interface Draft {
  activity: NewActivity
  entries?: readonly ListEntryChange[]
  /** One of many at once, of which another activity tells together. */
  isPart?: boolean
}

/** What one of these does to several entries is told once. */
const bulkTypes: { readonly [Name in ActionName]?: ActivityType } = {
  BULK_ACTION_LIST_ENTRIES: TYPE.BULK_COUNT,
  ADJUST_DATES_FOR_DEPENDENCIES: TYPE.BULK_COUNT,
  RESTORE_LIST_ENTRIES: TYPE.BULK_COUNT,
  CREATE_LIST_ENTRIES_BULK: TYPE.IMPORTED_AT,
  COPY_LIST_ENTRIES: TYPE.COPIED_AT,
  MOVE_LIST_ENTRIES_TO_LIST: TYPE.COPIED_AT,
  DEPRECATE_LIST_ENTRIES: TYPE.DELETED_ENTRIES,
  DELETE_LIST_ENTRIES: TYPE.DELETED_ENTRIES,
}
/** So is what any other action does to more than these. */
const maxToldAlone = 25
/** Up to so many at once, the history of each entry tells of it as well. */
const maxWithHistory = 200

interface Moved {
  id: number
  listId: number
  isListEntryDeprecated?: boolean
}
/** Where an entry came from. Anybody can write that into a new one, so only the word of a move counts. */
export const findSource = ({ before, after }: ListEntryChange, cause: ActionObject | undefined): Moved | undefined =>
  cause?.action === 'MOVE_LIST_ENTRIES_TO_LIST' && !before ? (after?.originData as Moved | undefined) : undefined

export interface EntryHappenings {
  list: HeldList
  listType: string
  changes: readonly ListEntryChange[]
  cause: Cause | undefined
  nameList(listId: number): { name?: string; shortId?: string }
}

function describeCreation({ cause, list, nameList }: EntryHappenings, change: ListEntryChange): object | undefined {
  const source = findSource(change, cause)
  if (!source)
    return cause?.action === 'COPY_LIST_ENTRIES' ? { listEntryFrom: { isListEntryDeprecated: false } } : undefined
  return {
    listEntryFrom: { isListEntryDeprecated: source.isListEntryDeprecated },
    listFrom: nameList(source.listId),
    listTo: nameList(list.listId),
  }
}

function describeArchiving({ cause, list, nameList }: EntryHappenings): object | undefined {
  if (cause?.action !== 'MOVE_LIST_ENTRIES_TO_LIST') return undefined
  return {
    listFrom: nameList(list.listId),
    listTo: nameList((cause as ActionObject<'MOVE_LIST_ENTRIES_TO_LIST'>).payload.targetListId),
  }
}

/** Of several that came together. Copies are made by the same action. */
function describeArrival({ cause, list, nameList }: EntryHappenings): object | undefined {
  if (cause?.action !== 'MOVE_LIST_ENTRIES_TO_LIST') return undefined
  const { identifiers, payload } = cause as ActionObject<'MOVE_LIST_ENTRIES_TO_LIST'>
  return payload.deprecateSourceEntries
    ? { listFrom: nameList(identifiers.listId), listTo: nameList(list.listId) }
    : undefined
}

type EntryActivity = Pick<NewActivity, 'type'> & Partial<NewActivity>

/** What was chosen for many entries says how it was written. */
function markBulk(changedData: object, cause: ActionObject | undefined): object {
  if (cause?.action !== 'BULK_ACTION_LIST_ENTRIES') return changedData
  const { bulkAction } = (cause as ActionObject<'BULK_ACTION_LIST_ENTRIES'>).payload
  const mark = BULK_ACTIONS[bulkAction.toUpperCase() as keyof typeof BULK_ACTIONS]
  return mapValues(changedData as Record<string, object>, value => ({ ...value, bulkAction: mark }))
}

const placeKey = /^updated_|_(path|parents|connected|sortOrder)$/
/**
 * The fields, and whatever else an entry has, of which a value is not the same object as before. Thousands may follow
 * one that is ticked or moved: of most of their fields there is nothing to tell, and places are never told.
 */
function findTouched(before: ListEntry, after: ListEntry): Set<string> {
  const touched = new Set<string>()
  const compare = (entry: ListEntry, other: ListEntry) => {
    for (const name in entry)
      if (entry[name as keyof ListEntry] !== other[name as keyof ListEntry] && !placeKey.test(name))
        touched.add(name.split('_', 1)[0] as string)
  }
  compare(before, after)
  compare(after, before)
  return touched
}

function describe(happenings: EntryHappenings, change: ListEntryChange): EntryActivity[] {
  const { before, after } = change
  if (!after) return [{ type: TYPE.DELETED_AT, listEntryId: null }]
  if (!before) return [{ type: TYPE.CREATED_AT, changedData: describeCreation(happenings, change) }]
  if (after.deprecated_at && !before.deprecated_at)
    return [{ type: TYPE.DEPRECATED_AT, changedData: describeArchiving(happenings) }]
  if (before.deprecated_at && !after.deprecated_at) return [{ type: TYPE.RESTORED_AT }]
  const touched = findTouched(before, after)
  if (!touched.size) return []
  const values = happenings.list.elements.flatMap(element => {
    const changedData = touched.has(element.uuid) && describeValueChange(element, before, after)
    return changedData
      ? { type: TYPE.UPDATED_AT, ...aboutElement(element), changedData: markBulk(changedData, happenings.cause) }
      : []
  })
  return [...values, ...describeChecklists(before.checklists ?? undefined, after.checklists ?? undefined)]
}

const entryOf = ({ before, after }: ListEntryChange) => (after ?? before) as ListEntry
const kindOf = ({ type }: EntryActivity) =>
  type === TYPE.CREATED_AT
    ? 'come'
    : type === TYPE.DEPRECATED_AT || type === TYPE.DELETED_AT
      ? 'gone'
      : type === TYPE.RESTORED_AT
        ? 'back'
        : 'changed'

interface DescribedChange {
  change: ListEntryChange
  told: EntryActivity[]
}
const alone = ({ change, told }: DescribedChange): Draft[] =>
  told.map(each => ({ activity: { ...aboutEntry(entryOf(change)), ...each }, entries: [change] }))

function together(happenings: EntryHappenings, kind: string, described: DescribedChange[]): Draft[] {
  const { list, cause } = happenings
  const all = described.flatMap(({ told }) => told)
  const come = cause && bulkTypes[cause.action] === TYPE.COPIED_AT ? TYPE.COPIED_AT : TYPE.IMPORTED_AT
  const type = kind === 'come' ? come : kind === 'gone' ? TYPE.DELETED_ENTRIES : TYPE.BULK_COUNT
  // Whoever does not see the field is not to hear of it.
  const [{ elementId, elementName }] = all as [EntryActivity]
  const field = all.every(each => each.elementId === elementId) && { elementId, elementName }
  const areKept = described.every(({ change }) => change.after)
  const activity = {
    type,
    created_in: CREATED_IN.LIST,
    listId: list.listId,
    isBulk: true,
    bulk_rowcount: described.length,
    ...(kind === 'gone' && { changedData: describeArchiving(happenings) ?? { areArchived: areKept } }),
    ...(kind === 'come' && { changedData: describeArrival(happenings) }),
    ...(kind === 'back' && { changedData: { areRestored: true } }),
    ...field,
  }
  const isSmall = described.length <= maxWithHistory && !cause?.isContinued
  const ofEach = isSmall ? described.filter(({ change }) => change.after) : []
  return [
    { activity, entries: described.map(({ change }) => change) },
    ...ofEach.flatMap(alone).map(draft => ({ ...draft, isPart: true })),
  ]
}

/** Whoever takes back that one was archived restores it in this way, with all that lies below. */
function findOnlyRestored(cause: ActionObject | undefined): string | undefined {
  if (cause?.action !== 'RESTORE_LIST_ENTRIES') return undefined
  const uuids = (cause as ActionObject<'RESTORE_LIST_ENTRIES'>).payload.listEntryUuids as string[] | undefined
  return uuids?.length === 1 ? uuids[0] : undefined
}

/** Of one list, by one action. */
export function describeEntryChanges(happenings: EntryHappenings): Draft[] {
  const { changes, cause } = happenings
  const described = changes
    .map(change => ({ change, told: describe(happenings, change) }))
    .filter(({ told }) => told.length)
  const most = cause && cause.action in bulkTypes ? 1 : maxToldAlone
  // The entry that somebody has changed keeps its own history, however many follow it.
  const named = (cause?.identifiers as { uuid?: string } | undefined)?.uuid ?? findOnlyRestored(cause)
  const groups = groupBy(described, ({ change, told }) =>
    entryOf(change).uuid === named ? 'named' : kindOf(told[0] as EntryActivity),
  )
  const drafts = Object.entries(groups).flatMap(([kind, group]) =>
    group.length > most ? together(happenings, kind, group) : group.flatMap(alone),
  )
  const released = findReleased(happenings.list, happenings.listType, changes).map(({ entry, elementId }) => ({
    activity: { ...aboutEntry(entry), type: TYPE.ALL_DEPENDENCIES_ARE_DONE, elementId },
  }))
  return [...drafts, ...released]
}
