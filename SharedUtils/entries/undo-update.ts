import { isEqual, mapValues, pick, xor } from 'es-toolkit'
import type { ActionObject } from '#contract/define'
import type { EntryValues, ListEntry, SeenTexts } from '#contract/entries'
import { isDone } from '../tasks/tasks'
import type { EntryData } from './data'
import { undoOfMoveInTree } from './move-in-tree'
import { findEntries, findEntry, getEntry, type ListRules, readRules } from './rules'
import { getAllChildrenOfListEntry } from './tree'
import { areSubtasksChecked, keepTextsOfOthers } from './update'
import { pickFieldValues } from './values'

type Undo =
  | ActionObject<'UPDATE_LIST_ENTRY'>
  | ActionObject<'UPDATE_PATH_OF_LIST_ENTRY'>
  | ActionObject<'BULK_ACTION_LIST_ENTRIES'>

/** Takes a change of values back and, as far as one action can do that, what followed from it for other entries. */
export function undoOfUpdateEntry(
  data: EntryData,
  { listId, uuid, values }: { listId: number; uuid: string; values: EntryValues & SeenTexts },
): Undo {
  const rules = readRules(data, listId)
  const entry = getEntry(data, listId, uuid)
  const given = pickFieldValues(rules.elements, keepTextsOfOthers(rules, entry, values))
  const [key, ...others] = Object.keys(given)
  const special = others.length
    ? undefined
    : (undoOfChild(data, rules, entry, given, key) ?? undoOfStage(data, rules, entry, given, key))
  const former = mapValues(given, (_, key) => entry[key] ?? null) as EntryValues
  const seen = values.seen && { seen: pick(given, Object.keys(values.seen) as (keyof EntryValues)[]) }
  return special ?? { action: 'UPDATE_LIST_ENTRY', identifiers: { listId, uuid }, payload: { ...former, ...seen } }
}

/** A child that came or went returns to where it was, which may be another parent. */
function undoOfChild(
  data: EntryData,
  { listId, tree }: ListRules,
  entry: ListEntry,
  given: EntryValues,
  key: string | undefined,
): Undo | undefined {
  if (!tree || key !== tree.references) return undefined
  const [moved, ...others] = xor(entry[tree.references] ?? [], given[tree.references] ?? [])
  if (others.length || !findEntry(data, listId, moved)) return undefined
  return undoOfMoveInTree(data, { listId, uuid: moved as string, elementAllId: tree.element.uuid, targetDepth: 0 })
}

/** Subtasks that were ticked with their task, and tasks that were opened with a subtask, go back with it. */
function undoOfStage(
  data: EntryData,
  rules: ListRules,
  entry: ListEntry,
  given: EntryValues,
  key: string | undefined,
): Undo | undefined {
  const { listId, tree, taskData } = rules
  if (
    !tree ||
    !taskData ||
    key !== taskData.listElementKey ||
    taskData.listElement.id === undefined ||
    !areSubtasksChecked(rules)
  )
    return undefined
  const wasDone = isDone(entry, taskData)
  if (isDone(given, taskData) === wasDone) return undefined
  const related = wasDone
    ? findEntries(data, listId, entry[tree.parents] ?? [])
    : getAllChildrenOfListEntry(data, tree, entry)
  const changed = related.filter(other => isDone(other, taskData) === wasDone)
  const value = entry[taskData.listElementKey] ?? []
  if (changed.length === 0 || !changed.every(other => isEqual(other[taskData.listElementKey] ?? [], value)))
    return undefined
  const payload = {
    listElementId: taskData.listElement.id,
    bulkAction: 'set',
    value,
    listEntryUuids: [entry, ...changed].map(({ uuid }) => uuid),
  }
  return { action: 'BULK_ACTION_LIST_ENTRIES', identifiers: { listId }, payload }
}
