import './date-row.css'
import { carryOut, component, peek, text } from '#client/core'
import { Button, classes, DialogToggle, Icon, tip } from '#client/ui'
import { type RowProps, readValue } from '../field-view'
import { PropertyValue } from '../rows/property'
import { makeRowState } from '../rows/row-state'
import { getValueText } from '../value-text'
import { getDateControlClassNames } from './date-classes'
import { makeDateEditing } from './date-editing'
import {
  getReminderClassNames,
  getReminderDisplayString,
  getReminderTemplateString,
  getReminderTooltip,
} from './duration-texts'

/** A date, the user's own reminder on it, and the default reminder of its field. */
export const DateElementControlRows = component<RowProps>('tavrikDateElementControlRows', (props, scope) => {
  const { cell$, readOnly$, emptyText } = makeRowState(props, scope)
  const dialogs = scope.service('TavrikUiDialogService')
  const editing = makeDateEditing(scope)
  const templates = scope.service('ReminderTemplateService')

  const reminder$ = scope.ComputedObservableValue(() => editing.findReminder(cell$.getValue()))
  const template$ = scope.ComputedObservableValue(() => {
    const { id, listId } = cell$.getValue().element
    return id === undefined ? undefined : templates.getReminderTemplate({ elementId: id, listId })
  })

  let began = peek(cell$).entry
  const createDateDialog = () => {
    if (peek(readOnly$)) return null
    began = peek(cell$).entry
    return editing.createDialog(peek(cell$))
  }
  const changeReminder = () => {
    const [reminder, { entry, element }] = [peek(reminder$), peek(cell$)]
    if (!reminder) return null
    const input = { mode: 'change', reminder, listElement: element, listEntry: entry, listId: entry.listId } as const
    return dialogs.createDialog('ReminderModal', input, { mode: 'dropdown' })
  }
  const changeTemplate = () => {
    const [reminderTemplate, { element }] = [peek(template$), peek(cell$)]
    if (!reminderTemplate) return null
    const input = { mode: 'change', reminderTemplate, listElement: element, listId: element.listId } as const
    return dialogs.createDialog('ReminderTemplateModal', input, { mode: 'dropdown' })
  }

  const drawDate = () => {
    const cell = cell$.getValue()
    const { taskData, now$, timezone } = cell.context
    if (!readValue(cell.entry, cell.element, 'date'))
      return <span class="tavrik-control-empty-message">{emptyText('CONTROLS.DATE.DATE_PLACEHOLDER')}</span>
    const look = getDateControlClassNames({ ...cell, taskData, timezone, now: now$.getValue() })
    return (
      <span class={classes('ui-date', look)} dir="auto">
        {getValueText(cell)}
      </span>
    )
  }
  return () => {
    const { context, element } = cell$.getValue()
    const reminder = reminder$.getValue()
    const template = template$.getValue()
    const isReadOnly = readOnly$.getValue()
    return (
      <PropertyValue isFixed>
        {isReadOnly ? (
          drawDate()
        ) : (
          <DialogToggle
            opens={createDateDialog}
            onResult={result => carryOut(editing.save(peek(cell$), result, began))}
          >
            <button type="button" class="tavrik-date-row__date">
              <span class="ui-hidden-text">{element.name} </span>
              {drawDate()}
            </button>
          </DialogToggle>
        )}
        {reminder && (
          <DialogToggle opens={changeReminder}>
            <Button
              kind="quiet"
              size="s"
              class={classes('tavrik-date-row__reminder', getReminderClassNames(reminder, context.now$.getValue()))}
              {...tip(getReminderTooltip(reminder, context))}
            >
              <Icon name="bell" />
              {getReminderDisplayString(reminder)}
            </Button>
          </DialogToggle>
        )}
        {template && !reminder && (
          <DialogToggle opens={changeTemplate}>
            <Button
              kind="quiet"
              size="s"
              class="tavrik-date-row__reminder"
              {...tip(text('REMINDERS.DEFAULT_REMINDER'))}
            >
              <Icon name="bell-cog" />
              {getReminderTemplateString(template)}
            </Button>
          </DialogToggle>
        )}
      </PropertyValue>
    )
  }
})
