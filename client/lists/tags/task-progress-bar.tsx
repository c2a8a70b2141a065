/*
 * Counts the done tasks among the entries that a view shows, and draws them as a bar, a fraction
 * and a percentage. The list and its elements give the task data; these and the shown entries give
 * the progress, which the render reads. With the two steps apart, a change of the entries alone
 * doesn't need the task data derived again.
 */
import './user-tags.css'
import { component, type Observable } from '#client/core'
import type { ListEntry } from '#contract/entries'
import type { List, ListElement } from '#contract/lists'
import { getTaskData, getTaskProgress } from '#shared/tasks/tasks'

interface TaskProgressBarProps {
  /** Those that the view shows. */
  listEntries$: Observable<readonly ListEntry[]>
  list$: Observable<List>
  listElements$: Observable<readonly ListElement[]>
}

/** `tavrikTaskProgressBar`: how many of the shown tasks are done. Absent where there are none. */
export const TaskProgressBar = component<TaskProgressBarProps>(
  'tavrikTaskProgressBar',
  ({ listEntries$, list$, listElements$ }, scope) => {
    const taskData$ = scope.ComputedObservableValue(() =>
      getTaskData({ list: list$.getValue(), listElements: listElements$.getValue() }),
    )
    const progress$ = scope.DistinctObservableValue(() =>
      getTaskProgress({ taskData: taskData$.getValue(), listEntries: listEntries$.getValue() }),
    )
    return () => {
      const { all, done, percentage } = progress$.getValue()
      // Without tasks nothing is drawn, where the fraction would else read 0/0.
      if (!all) return null
      return (
        <div class="tavrik-task-progress">
          <span class="tavrik-task-progress__track" aria-hidden="true">
            <span class="tavrik-task-progress__done" style={{ width: `${percentage}%` }} />
          </span>
          {done}/{all}
          <span>{percentage}%</span>
        </div>
      )
    }
  },
)
