import type { ListEntry } from '#contract/entries'
import { isAwaited, isDone, type TaskData } from '#shared/tasks/tasks'

/** What a task list's checkbox shows of an entry. */
export interface TaskState {
  isDone: boolean
  isMilestone: boolean
  /** The tasks that have to be done first, as long as this one is not done. */
  openDependencies: number
}

export function taskStateOf(entry: ListEntry, taskData: TaskData): TaskState {
  const key = taskData.dependencyElement?.uuid
  const dependencies = (key && entry[`${key}_references_sort`]) || []
  const isFinished = isDone(entry, taskData)
  return {
    isDone: isFinished,
    isMilestone: Boolean(key && entry[`${key}_milestone`]),
    openDependencies: isFinished ? 0 : dependencies.filter(dependency => isAwaited(dependency, taskData)).length,
  }
}
