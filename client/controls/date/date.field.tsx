import { Icon, tip } from '#client/ui'
import { type CellProps, defineFieldView } from '../field-view'
import { getValueText } from '../value-text'
import { getDateControlClassNames } from './date-classes'
import { dateValueOf } from './date-result'
import { getReminderClassNames, getReminderTooltip } from './duration-texts'
import { getLastDay, getLastTime, getNearDate } from './near-date'

const classesOf = ({ entry, element, context: { taskData, now$, timezone } }: CellProps) =>
  getDateControlClassNames({ entry, element, taskData, timezone, now: now$.getValue() })

/** The user's own bell on this date. */
function DateReminder({ entry, element, context }: CellProps) {
  const reminder = context.findReminder?.(entry, element)
  if (!reminder) return null
  return (
    <span
      class={`ui-meta ${getReminderClassNames(reminder, context.now$.getValue())}`}
      {...tip(getReminderTooltip(reminder, context))}
    >
      <Icon name="bell" />
    </span>
  )
}

const drawDate = (props: CellProps, shown: string) =>
  shown && (
    <>
      <span dir="auto" class={`ui-date ui-truncate ${classesOf(props)}`}>
        {shown}
      </span>
      {DateReminder(props)}
    </>
  )

export default defineFieldView('Date', {
  iconClassNames: 'ti ti-calendar',
  Cell: props => drawDate(props, getValueText(props)),
  Card: props => drawDate(props, getNearDate(dateValueOf(props.entry, props.element), props.context)),
  Line: props =>
    drawDate(
      props,
      (props.isBelowDay ? getLastTime : getLastDay)(dateValueOf(props.entry, props.element), props.context),
    ),
  dialog: 'date',
  Row: () => import('./date-row').then(file => file.DateElementControlRows),
  Input: () => import('./date-input').then(file => file.DateFieldInput),
  Settings: () => import('./date-settings').then(file => file.DateElementSettings),
})
