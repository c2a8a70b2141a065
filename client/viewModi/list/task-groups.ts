/** Open tasks before those that are done. Other lists are one group. */
import type { ColumnGroup } from '#client/viewModi/framework'
import type { ListEntry } from '#contract/entries'
import { isDone, type TaskData } from '#shared/tasks/tasks'

export interface TaskGroups {
  /** In the order in which they are shown. */
  entries: readonly ListEntry[]
  groups: readonly ColumnGroup[]
}

export const doneGroup = 'DONE'

/** The heading of what is done stays where that is hidden: it shows it again. */
export function groupTasks(
  entries: readonly ListEntry[],
  { taskData, showsDone, title }: { taskData: TaskData | null; showsDone: boolean; title: string },
): TaskGroups {
  if (!taskData?.done) return { entries, groups: [] }
  const open: ListEntry[] = []
  const done: ListEntry[] = []
  for (const entry of entries) (isDone(entry, taskData) ? done : open).push(entry)
  const first: ColumnGroup = { id: 'TODO', title: null, start: 0, count: open.length }
  const last: ColumnGroup = { id: doneGroup, title, start: open.length, count: done.length }
  return { entries: showsDone ? [...open, ...done] : open, groups: done.length ? [first, last] : [first] }
}
