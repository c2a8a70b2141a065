import type { TaskStatusId } from '#shared/constants/data-model/fields'
import { getDateDisplayString } from '#shared/dates/display'
import { getTaskStatusForEntry } from '#shared/tasks/task-status'
import { type CellProps, defineFieldView, readValue } from '../field-view'

const displayString = ({ entry, element, reader }: CellProps): string =>
  getDateDisplayString({
    startDate: readValue(entry, element, 'date'),
    endDate: readValue(entry, element, 'endDate'),
    duration: readValue(entry, element, 'duration'),
    hasTime: readValue(entry, element, 'hasTime'),
    timezone: reader.timezone,
    userSettings: reader.settings,
    locale: reader.settings.language,
  }) ?? ''

const classNames: { readonly [Status in TaskStatusId]?: string } = {
  dueToday: 'tavrik-date--due-today',
  overdue: 'tavrik-date--overdue',
  completed: 'tavrik-date--completed',
  upcoming: 'tavrik-date--upcoming',
}

/** How urgent the date is. Only fields that ask for it tell. */
export function getDateControlClassNames({ entry, element, reader }: CellProps): string {
  if (element.elementData?.highlightOverdue !== true) return ''
  const { id } = getTaskStatusForEntry({
    entry,
    dateElement: element,
    taskData: reader.taskData,
    now: reader.now$.getValue(),
    timezone: reader.timezone,
  })
  return classNames[id] ?? ''
}

export default defineFieldView('Date', {
  iconClassNames: 'ti ti-calendar',
  Cell: props =>
    readValue(props.entry, props.element, 'date') && (
      <span dir="auto" class={`ui-date ui-truncate ${getDateControlClassNames(props)}`}>
        {displayString(props)}
      </span>
    ),
  text: displayString,
})
