import { component, peek, text } from '#client/core'
import { Button, classes, DialogToggle, Icon, tip } from '#client/ui'
import { type RowProps, readValue, valuesFor } from '../field-view'
import { PropertyValue } from '../rows/property'
import { makeRowState } from '../rows/row-state'
import { getDateControlClassNames } from './date-classes'
import { type DateEditResult, dateValueOf, findDateChanges, toDialogDates } from './date-result'
import { getDateText } from './date-text'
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
  const store = scope.service('TavrikStore')
  const reminders = scope.service('ReminderService')
  const templates = scope.service('ReminderTemplateService')

  const reminder$ = scope.ComputedObservableValue(() => {
    const { entry, element } = cell$.getValue()
    if (entry.id === undefined || element.id === undefined) return undefined
    return reminders.getReminders({ listId: entry.listId, entryIds: [entry.id], elementId: element.id })[0]
  })
  const template$ = scope.ComputedObservableValue(() => {
    const { id, listId } = cell$.getValue().element
    return id === undefined ? undefined : templates.getReminderTemplate({ elementId: id, listId })
  })

  function DateEditDialog() {
    if (peek(readOnly$)) return null
    const { entry, element, context } = peek(cell$)
    const dates = toDialogDates(dateValueOf(entry, element), context.timezone)
    const usual = element.businessData?.hasTime
    const hasTime = !dates.date && typeof usual === 'boolean' ? usual : dates.hasTime
    const input = { title: element.name, ...dates, hasTime, reminder: peek(reminder$) ?? null }
    return dialogs.createDialog('DateEditDialog', input, { mode: 'dropdown' })
  }

  /** The reminder follows the date: before it is stored there is nothing to remind of. */
  async function updateDate(result: DateEditResult): Promise<void> {
    const { entry, element, context } = peek(cell$)
    const changes = findDateChanges(entry, element, result)
    if (Object.keys(changes).length && (await context.save(entry, valuesFor(element, changes))) === false) return
    if (!result.date || entry.id === undefined || element.id === undefined) return
    const action = reminders.buildActionForReminderUpdate({
      oldReminder: peek(reminder$),
      updatedReminder: result.reminder,
      listId: entry.listId,
      elementId: element.id,
      entryId: entry.id,
    })
    if (action) await store.dispatch(action)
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
        {getDateText(cell)}
      </span>
    )
  }
  return () => {
    const { context, element } = cell$.getValue()
    const [reminder, template, isReadOnly] = [reminder$.getValue(), template$.getValue(), readOnly$.getValue()]
    return (
      <PropertyValue isFixed>
        {isReadOnly ? (
          drawDate()
        ) : (
          <DialogToggle opens={DateEditDialog} onResult={result => void updateDate(result).catch(console.error)}>
            <button type="button" class="tavrik-date-row__date" aria-label={element.name}>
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
