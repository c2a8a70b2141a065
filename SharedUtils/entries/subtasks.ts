/**
 * In lists of tasks a task that is done takes its subtasks along, and a subtask that is opened again opens those above
 * it. What somebody does not see is not done because they have finished their part.
 */
import type { ListEntry } from '#contract/entries'
import { isDone } from '../tasks/tasks'
import type { EntryStep } from './data'
import { findEntries, type ListRules, toValue, uuidsOf, writeEntry } from './rules'
import { getAllChildrenOfListEntry, refreshCopiesInParents } from './tree'
import { computeListEntryProperties } from './values'

export function handleSubtasksAfterCategoryValueChanged(
  step: EntryStep,
  rules: ListRules,
  before: ListEntry,
  after: ListEntry,
): void {
  const { tree, taskData, listId } = rules
  if (!tree || !taskData || isDone(before, taskData) === isDone(after, taskData)) return
  const wasFinished = isDone(after, taskData)
  const stage = wasFinished ? taskData.done : taskData.todo
  if (stage?.id === undefined) return

  const related = wasFinished
    ? getAllChildrenOfListEntry(step, tree, after).filter(({ uuid }) => step.sees?.(listId, uuid) ?? true)
    : findEntries(step, listId, after[tree.parents] ?? [])
  const values = toValue(taskData.listElementKey, [stage.id])
  const changed = related
    .filter(entry => isDone(entry, taskData) !== wasFinished)
    .map(entry => writeEntry(step, entry, computeListEntryProperties(step, rules, entry, values)))
  refreshCopiesInParents(step, tree, uuidsOf(changed))
}
