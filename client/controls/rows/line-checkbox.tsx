import { component } from '#client/core'
import { TaskCheckbox } from '#client/ui'
import type { ListEntry } from '#contract/entries'
import type { List } from '#contract/lists'
import type { TaskData } from '#shared/tasks/tasks'

interface LineCheckboxProps {
  entry: ListEntry
  list: List
  taskData: TaskData
  isReadOnly: boolean
}

/** Ticks off a task in a line that shows it. */
export const LineCheckbox = component<LineCheckboxProps>(
  'tavrikLineCheckbox',
  ({ entry$, list$, taskData$, isReadOnly$ }) =>
    () => <TaskCheckbox entry$={entry$} list$={list$} taskData$={taskData$} isReadOnly={isReadOnly$.getValue()} />,
)
