import './task-facts.css'
import type { ComponentChildren } from 'preact'
import { cellContextAround, ElementControlRows, getNearDate, getReminderClassNames, readValue } from '#client/controls'
import { component, type Observable, peek, text } from '#client/core'
import { Button, Checkbox, DialogToggle, Icon } from '#client/ui'
import type { ListElement } from '#contract/lists'
import type { Reminder } from '#contract/reminders'
import { getUniversalDateTime } from '#shared/dates/zones'
import type { DetailsState } from '../details-state'
import type { ListEntryRecurrenceLogic } from '../recurrence/entry-recurrence'
import { findFirstReminderDate, type ListEntryRemindersLogic } from '../reminders/entry-reminders'

interface TaskFactsProps {
  state: DetailsState
  /** Those that stand side by side, by what they are for. */
  assignments: ListElement | undefined
  dueDate: ListElement | undefined
  tags: ListElement | undefined
  recurrence: { logic: ListEntryRecurrenceLogic }
  reminders: { logic: ListEntryRemindersLogic }
  createTags: () => void
}

const Fact = ({ name, children }: { name: string; children: ComponentChildren }) => (
  <div class="tavrik-fact">
    <dt>{name}</dt>
    <dd>{children}</dd>
  </div>
)

/** Who, when, how often and the reminder, side by side under the title of a task. */
export const TaskFacts = component<TaskFactsProps>('tavrikTaskFacts', (props, scope) => {
  const { state$, assignments$, dueDate$, tags$, recurrence$, reminders$, createTags } = props
  const { list$, listEntry$, canUpdate$, canChangeFields$ } = peek(state$)
  const { logic: recurrence } = peek(recurrence$)
  const { logic: reminders } = peek(reminders$)
  const context$ = cellContextAround(scope, list$)
  const isReadOnly$ = scope.ComputedObservableValue(() => !canUpdate$.getValue())

  const drawField = (element$: Observable<ListElement | undefined>) => {
    const element = element$.getValue()
    if (!element) return null
    return (
      <Fact name={element.name}>
        <ElementControlRows list$={list$} element={element} entry$={listEntry$} isReadOnly$={isReadOnly$} />
      </Fact>
    )
  }
  const openRepetition = () => {
    const dateElement = peek(dueDate$)
    return peek(recurrence.rule$) ? recurrence.getRecurrenceDialog() : recurrence.getCreateRuleDialog({ dateElement })
  }
  const drawRepetition = () => {
    const rule = recurrence.ruleAsText$.getValue()
    const error = recurrence.errorMessage$.getValue()
    const isOffered = canUpdate$.getValue() || rule
    return (
      <Fact name={text('RECURRENCE.REPEAT')}>
        <DialogToggle opens={openRepetition} isDisabled={!isOffered}>
          <button type="button" class="ui-property__value" disabled={!isOffered}>
            <Icon name="repeat" />
            <span class={rule ? 'ui-truncate' : 'tavrik-control-empty-message'}>
              {error ?? (rule || text('RECURRENCE.REPEAT_ENTRY.REPEAT_END.NEVER'))}
            </span>
          </button>
        </DialogToggle>
      </Fact>
    )
  }

  const CreateAbsoluteReminderDialog = () => {
    const element = peek(dueDate$)
    const read = getUniversalDateTime({ timezone: peek(context$).timezone })
    const date = element && readValue(peek(listEntry$), element, 'date')
    const initialDateForAbsoluteReminder = findFirstReminderDate(date ? read(date) : null, read())
    return reminders.CreateAbsoluteReminderDialog({ initialDateForAbsoluteReminder })
  }
  const drawReminder = (reminder: Reminder) => (
    <div
      key={reminder.uuid}
      class={`tavrik-fact__reminder ${getReminderClassNames(reminder, reminders.now$.getValue())}`}
    >
      <Checkbox
        label={text('REMINDERS.MARK_AS_DONE')}
        value={Boolean(reminder.checked_at)}
        onChange={() => reminders.toggleReminderChecked(reminder)}
      />
      <DialogToggle opens={() => reminders.EditAbsoluteReminderDialog(reminder)}>
        <button type="button" class="tavrik-fact__time">
          {reminder.alarmDate
            ? getNearDate({ date: reminder.alarmDate, hasTime: true }, context$.getValue())
            : text('REMINDERS.FORMATED.IGNORED')}
        </button>
      </DialogToggle>
      <Button
        kind="quiet"
        size="s"
        icon="x"
        label={text('REMINDERS.REMINDER_MODAL.DELETE')}
        onPress={() => void reminders.deleteReminder(reminder)}
      />
    </div>
  )
  const isGuest = scope.service('AuthenticationService').isGuest()
  return () => (
    <dl class="tavrik-facts">
      {drawField(assignments$)}
      {drawField(dueDate$)}
      {drawRepetition()}
      {!isGuest && (
        <Fact name={text('REMINDERS.REMINDER')}>
          {reminders.absoluteReminders$.getValue().map(drawReminder)}
          <DialogToggle opens={CreateAbsoluteReminderDialog}>
            <button type="button" class="ui-property__value">
              <Icon name="bell" />
              <span class="tavrik-control-empty-message">{text('REMINDERS.ADD')}</span>
            </button>
          </DialogToggle>
        </Fact>
      )}
      {drawField(tags$)}
      {!tags$.getValue() && canChangeFields$.getValue() && (
        <Fact name={text('TASK_TAGS')}>
          <button type="button" class="ui-property__value" onClick={createTags}>
            <Icon name="tag" />
            <span class="tavrik-control-empty-message">{text('TASK_DETAILS.ADD_TAGS')}</span>
          </button>
        </Fact>
      )}
    </dl>
  )
})
