import { groupBy, mapValues, pick, pickBy, xor } from 'es-toolkit'
import { type Base, baseOf, withoutBase } from '#contract/base'
import type { ActionObject } from '#contract/define'
import type { EntryChange, EntryValues, ListEntry } from '#contract/entries'
import { isDone } from '../tasks/tasks'
import type { EntryData } from './data'
import { undoOfMoveInTree } from './move-in-tree'
import { findEntries, findEntry, getEntry, type ListRules, readRules, uuidsOf } from './rules'
import { getAllChildrenOfListEntry } from './tree'
import { areSubtasksChecked, canKeepOthers, isDecided, keepWorkOfOthers } from './update'
import { computeListEntryProperties, pickFieldValues } from './values'

type Undo =
  | ActionObject<'UPDATE_LIST_ENTRY'>
  | ActionObject<'UPDATE_PATH_OF_LIST_ENTRY'>
  | ActionObject<'BULK_ACTION_LIST_ENTRIES'>

/** Takes a change of values back, and what followed from it for other entries. */
export function undosOfUpdateEntry(
  data: EntryData,
  { listId, uuid, values }: { listId: number; uuid: string; values: EntryChange },
): Undo[] {
  const base = baseOf<EntryValues>(values)
  const rules = readRules(data, listId, base)
  const entry = getEntry(data, listId, uuid)
  // Whether an undo changes what somebody has decided is known when it arrives: until then it can be brought back whole.
  const isJoined = (began: unknown, name: string) => {
    const [stored, written] = [entry, values].map(each => each[name as keyof EntryValues])
    return canKeepOthers(rules.elements, name, base.undoes !== undefined, [began, stored, written])
  }
  const joined = { ...base, values: pickBy((base.values ?? {}) as Record<string, unknown>, isJoined) as EntryValues }
  const given = pickFieldValues(rules.elements, keepWorkOfOthers(rules, entry, withoutBase(values), joined))
  const [key, ...others] = Object.keys(given)
  const ofChild = others.length ? undefined : undoOfChild(data, rules, entry, given, key)
  if (ofChild) return [ofChild]
  const former = mapValues(given, (_, key) => entry[key] ?? null) as EntryValues
  const isMeant = (name: string) => isDecided(rules.elements, name) || Object.hasOwn(base.values ?? {}, name)
  return [
    {
      action: 'UPDATE_LIST_ENTRY',
      identifiers: { listId, uuid },
      payload: { ...former, base: baseOfUndo(data, rules, entry, given, isMeant) },
    },
    ...undosOfSubtasks(data, rules, entry, given),
  ]
}

/** What stands in the entry after a change: its undo is to leave alone what colleagues have made of it since. */
export function baseOfUndo(
  data: EntryData,
  rules: ListRules,
  entry: ListEntry,
  given: EntryValues,
  isMeant: (name: string) => boolean = () => true,
): Base<EntryValues> {
  const names = Object.keys(given).filter(isMeant) as (keyof EntryValues)[]
  const values = names.length ? pick(computeListEntryProperties(data, rules, entry, given), names) : undefined
  return { undoes: 'step', ...(values && { values: values as EntryValues }) }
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

/**
 * Subtasks that were ticked with their task, and tasks that were opened with a subtask, go back with it: each to the stage
 * that it had.
 */
export function undosOfSubtasks(
  data: EntryData,
  rules: ListRules,
  entry: ListEntry,
  given: EntryValues,
): ActionObject<'BULK_ACTION_LIST_ENTRIES'>[] {
  const { listId, tree, taskData } = rules
  const listElementId = taskData?.listElement.id
  if (!tree || !taskData || listElementId === undefined || !areSubtasksChecked(rules)) return []
  const key = taskData.listElementKey
  const wasDone = isDone(entry, taskData)
  if (given[key] === undefined || isDone(given, taskData) === wasDone) return []
  const related = wasDone
    ? findEntries(data, listId, entry[tree.parents] ?? [])
    : getAllChildrenOfListEntry(data, tree, entry)
  const changed = related.filter(other => isDone(other, taskData) === wasDone)
  const followed = wasDone ? taskData.todo : taskData.done
  return Object.values(groupBy(changed, other => String(other[key] ?? []))).map(entries => ({
    action: 'BULK_ACTION_LIST_ENTRIES',
    identifiers: { listId },
    payload: {
      listElementId,
      bulkAction: 'set',
      value: entries[0]?.[key] ?? [],
      listEntryUuids: uuidsOf(entries),
      base: {
        values: Object.fromEntries(entries.map(({ uuid }) => [uuid, followed ? [followed.id] : []])),
        undoes: 'step',
      },
    },
  }))
}
