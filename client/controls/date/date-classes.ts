import type { ListEntry } from '#contract/entries'
import type { ListElement } from '#contract/lists'
import type { TaskStatusId } from '#shared/constants/data-model/fields'
import { getTaskStatusForEntry } from '#shared/tasks/task-status'
import type { TaskData } from '#shared/tasks/tasks'

export interface EntryDateProps {
  entry: ListEntry
  element: ListElement
  taskData: TaskData | null
  now: number
  timezone?: string | null
}

const classNames: { readonly [Status in TaskStatusId]?: string } = {
  dueToday: 'tavrik-date--due-today',
  overdue: 'tavrik-date--overdue',
  completed: 'tavrik-date--completed',
  upcoming: 'tavrik-date--upcoming',
}

/** How urgent the date is. Only fields that ask for it tell. */
export function getDateControlClassNames({ element, ...given }: EntryDateProps): string {
  if (element.elementData?.highlightOverdue !== true) return ''
  return classNames[getTaskStatusForEntry({ ...given, dateElement: element }).id] ?? ''
}
