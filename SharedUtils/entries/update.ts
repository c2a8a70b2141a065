/** New values for an entry, and what follows from them for others. */
import { isEqual } from 'es-toolkit'
import type { EntryRecord, EntryValues, ListEntry } from '#contract/entries'
import type { EntryStep } from './data'
import { refuseCyclicDependencies } from './dependencies'
import { updateMirrorReferencesForEntry } from './mirrors'
import { getReferenceInList } from './references'
import { findEntry, getEntry, type ListRules, readRules, writeEntry } from './rules'
import { handleSubtasksAfterCategoryValueChanged } from './subtasks'
import { adoptChildren, refreshCopiesInParents, settleBelow, settleRoots } from './tree'
import { computeListEntryProperties, pickFieldValues } from './values'

export function updateEntry(step: EntryStep, { listId, uuid, values }: { listId: number; uuid: string; values: EntryValues }): ListEntry {
  changeValues(step, readRules(step, listId), getEntry(step, listId, uuid), values)
  return getEntry(step, listId, uuid)
}

/** Lists can say that subtasks are ticked one by one. */
export const areSubtasksChecked = ({ list }: ListRules) => list?.settings?.autoCheckSubentries !== false

/** `own`: what the entry itself has besides the values of fields. */
export function changeValues(step: EntryStep, rules: ListRules, before: ListEntry, given: EntryValues, own: Partial<EntryRecord> = {}): void {
  const { tree, taskData, elements, dependencies } = rules
  const values = pickFieldValues(elements, given)
  if (tree && before[tree.parents]?.length) {
    // Below the roots these follow from the parent.
    delete values[tree.connected]
    delete values[tree.sortOrder]
  }
  // Somebody may have archived a child that was meant to come here.
  if (tree && values[tree.references]) values[tree.references] = values[tree.references]?.filter(uuid => !findEntry(step, rules.listId, uuid)?.deprecated_at)
  const after: ListEntry = { ...before, ...computeListEntryProperties(step, rules, before, values), ...own }
  if (dependencies && values[`${dependencies.uuid}_references`]) refuseCyclicDependencies(step, rules, after)
  const written = writeEntry(step, after)
  updateMirrorReferencesForEntry(step, rules, before, written)
  if (!tree) return

  if (!isEqual(getReferenceInList(before, taskData), getReferenceInList(written, taskData))) refreshCopiesInParents(step, tree, [written.uuid])
  if (areSubtasksChecked(rules)) handleSubtasksAfterCategoryValueChanged(step, rules, before, written)
  if (!isEqual(before[tree.references] ?? [], written[tree.references] ?? [])) adoptChildren(step, tree, before, written)
  if (before[tree.connected] !== written[tree.connected] || before[tree.sortOrder] !== written[tree.sortOrder]) {
    settleBelow(step, tree, getEntry(step, written.listId, written.uuid))
    settleRoots(step, tree, [written.uuid])
  }
}
