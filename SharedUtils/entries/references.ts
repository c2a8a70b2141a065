/**
 * References from entry to entry: a list of uuids, and beside it short copies of the entries meant, in the same order.
 */
import { difference, isEqual } from 'es-toolkit'
import type { EntryReference, EntryValues, ListEntry } from '#contract/entries'
import type { TaskData } from '../tasks/tasks'

export interface ReferenceKeys {
  readonly references: `${string}_references`
  readonly references_sort: `${string}_references_sort`
}
export const referenceKeysOf = ({ uuid }: { uuid: string }): ReferenceKeys => ({
  references: `${uuid}_references`,
  references_sort: `${uuid}_references_sort`,
})

export const getMinimalEntryForReferencesSort = ({
  id,
  uuid,
  shortId,
  listId,
  displayString,
  deprecated_at,
}: ListEntry): EntryReference => ({
  id,
  uuid,
  shortId,
  listId,
  displayString,
  deprecated_at,
})

/** Within a list of tasks the copy tells, too, how far the task is. */
export const getReferenceInList = (entry: ListEntry, taskData: TaskData | null): EntryReference => ({
  ...getMinimalEntryForReferencesSort(entry),
  ...(taskData && { [taskData.listElementKey]: entry[taskData.listElementKey] }),
})

/** Whether such a copy of an entry still says what it is. Asked of each entry that changes, so it makes none. */
export const hasSameCopy = (before: ListEntry, after: ListEntry, taskData: TaskData | null): boolean =>
  before.displayString === after.displayString &&
  before.deprecated_at === after.deprecated_at &&
  before.id === after.id &&
  before.shortId === after.shortId &&
  (!taskData || isEqual(before[taskData.listElementKey], after[taskData.listElementKey]))

/**
 * The entry's values with these references at a place among the others. One that stands there already stays, with its
 * new copy.
 */
export function withReferences(
  entry: ListEntry,
  keys: ReferenceKeys,
  copies: readonly EntryReference[],
  place?: number,
): EntryValues {
  const held = entry[keys.references] ?? []
  const references = new Set([
    ...held.slice(0, place),
    ...copies.map(({ uuid }) => uuid),
    ...(place === undefined ? [] : held.slice(place)),
  ])
  return inOrder(keys, [...references], [...(entry[keys.references_sort] ?? []), ...copies])
}

export function withoutReferences(entry: ListEntry, keys: ReferenceKeys, uuids: readonly string[]): EntryValues {
  const references = difference(entry[keys.references] ?? [], uuids)
  return inOrder(keys, references, entry[keys.references_sort] ?? [])
}

function inOrder(keys: ReferenceKeys, references: string[], copies: readonly EntryReference[]): EntryValues {
  const copyOf = new Map(copies.map(copy => [copy.uuid, copy]))
  const values: EntryValues = {}
  values[keys.references] = references
  values[keys.references_sort] = references.flatMap(uuid => copyOf.get(uuid) ?? [])
  return values
}
