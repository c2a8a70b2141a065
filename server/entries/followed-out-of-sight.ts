/**
 * A task is opened with its subtask, also where whoever does that doesn't see it. So their undo can't name it: it goes back
 * by what its history tells.
 */
import type { Activity } from '#contract/activities'
import type { ListEntry } from '#contract/entries'
import type { ListElement } from '#contract/lists'
import { findCategory } from '#shared/elements/find-category'
import { findEntries, readRules, toValue } from '#shared/entries/rules'
import { changeValues } from '#shared/entries/update'
import { isDone } from '#shared/tasks/tasks'
import type { ReadContext } from '../rights/rights'
import type { EntryWriteStep } from './step'
import { seesSomeOnly, type VisibleList } from './visible-list'

const lastChange = `SELECT userId, happened_at, content FROM activities
  WHERE listEntryId = ? AND elementId = ? AND deprecated_at IS NULL ORDER BY id DESC LIMIT 1`

/** The stages that an entry had before it followed the other one. Undefined where somebody has chosen one since. */
function findFormerStages(
  { database, caller }: ReadContext,
  element: ListElement,
  changed: ListEntry,
  followed: ListEntry,
): number[] | undefined {
  const [cause, last] = [changed, followed].map(({ id }) => database.prepare(lastChange).get(id as number, element.id))
  if (!cause || !last || cause.happened_at !== last.happened_at) return undefined
  if (cause.userId !== caller.user?.id || last.userId !== caller.user?.id) return undefined
  const { changedData } = JSON.parse(last.content as string) as Pick<Activity, 'changedData'>
  const { categories } = (changedData ?? {}) as { categories?: { valueFrom?: number[] } }
  const isLive = (id: number) => findCategory(element, id)?.deprecated_at == null
  return categories?.valueFrom?.every(isLive) ? categories.valueFrom : undefined
}

export function takeBackOutOfReadScope(
  from: ReadContext,
  step: EntryWriteStep,
  { right, list, knows }: VisibleList,
): void {
  const rules = readRules(step, list.listId, { undoes: 'step' })
  const { tree, taskData } = rules
  if (!tree || !taskData || !seesSomeOnly(right)) return
  for (const { before, after } of step.changes()) {
    if (!before || after?.listId !== list.listId) continue
    if (isDone(before, taskData) || !isDone(after, taskData)) continue
    for (const other of findEntries(step, list.listId, after[tree.parents] ?? [])) {
      if (knows(other) || other.deprecated_at || isDone(other, taskData)) continue
      const stages = findFormerStages(from, taskData.listElement, after, other)
      if (stages) changeValues(step, rules, other, toValue(taskData.listElementKey, stages))
    }
  }
}
