import './reminders-value.css'
import { cellContextAround, getNearDate, getReminderClassNames, readValue } from '#client/controls'
import { component, peek, text } from '#client/core'
import { Button, Checkbox, DialogToggle, Icon } from '#client/ui'
import type { ListElement } from '#contract/lists'
import type { Reminder } from '#contract/reminders'
import { getUniversalDateTime } from '#shared/dates/zones'
import type { DetailsState } from '../details-state'
import { findFirstReminderDate, ListEntryRemindersLogic } from './entry-reminders'

interface RemindersValueProps {
  state: DetailsState
  /** A new reminder begins on this day. */
  dateElement?: ListElement
  /** Where its name has no icon. */
  hasIcon?: boolean
}

/** The user's own reminders of an entry, and the way to another one. */
export const RemindersValue = component<RemindersValueProps>(
  'tavrikRemindersValue',
  ({ state$, dateElement$, hasIcon$ }, scope) => {
    const { list$, listEntry$ } = peek(state$)
    const logic = ListEntryRemindersLogic(scope, { listEntry$, list$ })
    const context$ = cellContextAround(scope, list$)

    const CreateAbsoluteReminderDialog = () => {
      const element = peek(dateElement$)
      const read = getUniversalDateTime({ timezone: peek(context$).timezone })
      const date = element && readValue(peek(listEntry$), element, 'date')
      const initialDateForAbsoluteReminder = findFirstReminderDate(date ? read(date) : null, read())
      return logic.CreateAbsoluteReminderDialog({ initialDateForAbsoluteReminder })
    }
    const drawReminder = (reminder: Reminder) => (
      <div
        key={reminder.uuid}
        class={`tavrik-entry-reminder ${getReminderClassNames(reminder, logic.now$.getValue())}`}
      >
        <Checkbox
          label={text('REMINDERS.MARK_AS_DONE')}
          value={Boolean(reminder.checked_at)}
          onChange={() => logic.toggleReminderChecked(reminder)}
        />
        <DialogToggle opens={() => logic.EditAbsoluteReminderDialog(reminder)}>
          <button type="button" class="tavrik-entry-reminder__time">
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
          onPress={() => void logic.deleteReminder(reminder)}
        />
      </div>
    )
    return () => (
      <>
        {logic.absoluteReminders$.getValue().map(drawReminder)}
        <DialogToggle opens={CreateAbsoluteReminderDialog}>
          <button type="button" class="ui-property__value">
            {hasIcon$.getValue() && <Icon name="bell" />}
            <span class="tavrik-control-empty-message">{text('REMINDERS.ADD')}</span>
          </button>
        </DialogToggle>
      </>
    )
  },
)
