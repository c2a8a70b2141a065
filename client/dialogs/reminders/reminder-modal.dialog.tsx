import './reminder-modal.css'
import { findServerId, type ReminderDialogInput, ReminderOffsetControl } from '#client/controls'
import { ObservableValue, peek, text } from '#client/core'
import {
  Button,
  DateTimePicker,
  DialogContent,
  DialogHeader,
  defineDialog,
  Form,
  makeForm,
  Notice,
  withWholeInput,
} from '#client/ui'
import type { Reminder } from '#contract/reminders'
import { reasonsToCloseDialog } from '#shared/constants/data-model/dialogs'
import { formatDateTime, getDateFormat } from '#shared/dates/display'
import { getUniversalDateTime } from '#shared/dates/zones'
import { createUUID } from '#shared/utils/random'

/** One of the user's own reminders: so long before a date, or at a time of its own. Answers with what was saved. */
export const ReminderModal = withWholeInput(
  defineDialog<{ given: ReminderDialogInput }, Reminder | null>(
    'ReminderModal',
    { size: 'small', isForm: true, submitOnEnter: true, maxHeightInDropdownMode: null },
    ({ given$ }, scope, $dialog) => {
      const { mode, listElement, listEntry, listId, reminder, initialDateForAbsoluteReminder } = peek(given$)
      const { dispatch, reminder: accessorOf } = scope.service('TavrikStore')
      const user = scope.service('AuthenticationService')
      const isAbsolute = listElement?.id === undefined
      const read = getUniversalDateTime({ timezone: user.getTimezone() })
      const form = makeForm(scope)

      const offset$ = ObservableValue<string | null>(reminder?.offset ?? '1 day')
      const date$ = ObservableValue<Temporal.ZonedDateTime | null>(firstDate())
      function firstDate(): Temporal.ZonedDateTime | null {
        if (mode === 'change') return reminder?.alarmDate ? read(reminder.alarmDate) : null
        const given = initialDateForAbsoluteReminder
        return (typeof given === 'string' ? read(given) : given) ?? read().add({ days: 1 })
      }

      let isChosen = false
      scope.own(ObservableValue.onChange([offset$, date$], () => (isChosen = true)))

      const remove = () => dispatch(accessorOf({ uuid: (reminder as Reminder).uuid }).deprecate())
      async function save(): Promise<Reminder | undefined> {
        const date = peek(date$)
        const alarmDate = isAbsolute && date ? new Date(date.epochMilliseconds).toISOString() : undefined
        const offset = isAbsolute ? undefined : peek(offset$)
        if (mode === 'add') {
          const entryId = await findServerId(scope, listEntry)
          if (entryId === undefined) return undefined
          const where = { listId, entryId, elementId: listElement?.id }
          return dispatch(accessorOf({ uuid: createUUID() }).create({ ...where, offset, alarmDate }))
        }
        // A new time in the future makes it a fresh alarm.
        const isFresh = alarmDate !== undefined && Date.parse(alarmDate) > Date.now()
        const changes = { offset, alarmDate, ...(isFresh && { isPostponement: false, checked_at: null }) }
        return dispatch(accessorOf({ uuid: (reminder as Reminder).uuid }).update({ reminder: changes }))
      }
      $dialog.setCloseHandler(async ({ isCancel, reasonToClose, holdPress, resolve, reject }) => {
        // As in the dialog for dates, a press elsewhere keeps what was chosen.
        const isKept = isChosen && reasonToClose === reasonsToCloseDialog.clickOutside && (!isAbsolute || peek(date$))
        if (isCancel && !isKept) return reject()
        if (reasonToClose === 'delete') {
          await remove()
          return resolve(null)
        }
        if (isAbsolute && !peek(date$) && reminder) {
          await remove()
          return reject()
        }
        if (!form.check() || (!isAbsolute && !peek(offset$))) return holdPress()
        if (!isAbsolute && reminder && reminder.offset === peek(offset$)) return resolve(reminder)
        const saved = await save()
        return saved && resolve(saved)
      })

      const writePostponement = () => {
        if (!reminder?.isPostponement) return ''
        const alarm = reminder.alarmDate ? read(reminder.alarmDate) : null
        if (!alarm) return text('REMINDERS.REMINDER_MODAL.POSTPONED_IGNORED')
        const date = formatDateTime(alarm, getDateFormat('full', user.getUserSettings()))
        return text('REMINDERS.REMINDER_MODAL.POSTPONED_TO', { date })
      }
      const title = () =>
        text(
          mode === 'add'
            ? 'REMINDERS.REMINDER_MODAL.ADD_PERSONAL_REMINDER'
            : 'REMINDERS.REMINDER_MODAL.CHANGE_PERSONAL_REMINDER',
        )
      return () => (
        <>
          <DialogHeader title={title()} submit={text('BUTTONS.SAVE')} />
          <DialogContent class="tavrik-reminder-modal">
            {writePostponement() && <Notice icon="clock">{writePostponement()}</Notice>}
            {isAbsolute && listEntry.occurrence && (
              <div class="tavrik-reminder-modal__once">
                <Notice icon="repeat">
                  {text('REMINDERS.REMINDER_MODAL.COMES_ONCE', { choice: text('DATE_EDIT.REMIND_ME') })}
                </Notice>
              </div>
            )}
            <Form of={form}>
              {isAbsolute ? <DateTimePicker startDate$={date$} /> : <ReminderOffsetControl offset$={offset$} />}
            </Form>
            {mode === 'change' && (
              <Button kind="quiet-danger" icon="trash" onPress={() => void $dialog.submit('delete')}>
                {text('REMINDERS.REMINDER_MODAL.DELETE')}
              </Button>
            )}
          </DialogContent>
        </>
      )
    },
  ),
)

declare module '#client/ui' {
  interface Dialogs {
    ReminderModal: typeof ReminderModal
  }
}
