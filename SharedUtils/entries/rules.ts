/** What a list's fields ask of its entries, worked out once for each change. */
import type { Base } from '#contract/base'
import type { EntryRecord, EntryValues, ListEntry } from '#contract/entries'
import type { List, ListElement } from '#contract/lists'
import { elementcategoriesById, type FieldTypeName } from '../elements/element-categories'
import { TavrikError } from '../errors/errors'
import { getTaskData, type TaskData } from '../tasks/tasks'
import type { EntryData, EntryStep } from './data'
import { type SubentryKeys, subentryKeysOf } from './subentry-paths'

/** The list's Subentries field; a list has one at most. */
export interface SubentryTree extends SubentryKeys {
  readonly listId: number
  readonly element: ListElement
  readonly taskData: TaskData | null
}

export interface ListRules {
  readonly listId: number
  readonly list: List | undefined
  readonly elements: readonly ListElement[]
  /** Null in lists without tasks. */
  readonly taskData: TaskData | null
  readonly tree: SubentryTree | undefined
  readonly dependencies: ListElement | undefined
  /** Each entry is told how it was: nothing follows from a stage, neither for subtasks nor for the tasks above. */
  readonly isUndoOfStep: boolean
}

export const typeNameOf = ({ elementcategory }: ListElement): FieldTypeName =>
  elementcategoriesById[elementcategory].name

export function readRules(data: EntryData, listId: number, { undoes }: Base = {}): ListRules {
  const list = data.list(listId)
  const elements = Object.values(data.elements(listId) ?? {})
  const subentries = elements.find(element => typeNameOf(element) === 'Subentries')
  const taskData = list ? getTaskData({ list, listElements: elements }) : null
  return {
    listId,
    list,
    elements,
    taskData,
    tree: subentries && { listId, element: subentries, taskData, ...subentryKeysOf(subentries) },
    dependencies: elements.find(element => typeNameOf(element) === 'Dependencies'),
    isUndoOfStep: undoes === 'step',
  }
}

/** One value, under the name that it has in entries. */
export const toValue = <Key extends keyof EntryValues>(key: Key, value: EntryValues[Key]): EntryValues =>
  ({ [key]: value }) as EntryValues

export const findEntry = (data: EntryData, listId: number, uuid: string | undefined): ListEntry | undefined =>
  uuid === undefined ? undefined : data.entries(listId)?.get(uuid)

export function getEntry(data: EntryData, listId: number, uuid: string): ListEntry {
  const entry = findEntry(data, listId, uuid)
  if (!entry) throw new TavrikError('NOT_FOUND', `There is no entry ${uuid} in list ${listId}`)
  return entry
}

export const uuidsOf = (entries: readonly { uuid: string }[]): string[] => entries.map(({ uuid }) => uuid)

/** Those of the given entries that there are, each once. */
export const findEntries = (data: EntryData, listId: number, uuids: readonly string[]): ListEntry[] =>
  [...new Set(uuids)].flatMap(uuid => findEntry(data, listId, uuid) ?? [])

/**
 * Every change of an entry is written here, also one that only follows from another: whoever synchronises has to hear
 * of it.
 */
export function writeEntry(step: EntryStep, entry: ListEntry, values: Partial<ListEntry> = {}): ListEntry {
  return step.put({ ...entry, ...values, updated_at: step.now, ...byUser(step, 'updated') })
}

/** Who created, updated or archived an entry. */
export const byUser = (data: EntryData, did: 'created' | 'updated' | 'deprecated'): Partial<EntryRecord> => ({
  [`${did}_by`]: data.user?.id ?? null,
  [`${did}_by_displayname`]: (data.user?.id && data.person(data.user.id)?.displayname) || null,
})
