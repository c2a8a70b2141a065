import './date-edit.css'
import { type DateEditResult, leaveByTabBehindFields, ReminderOffsetControl } from '#client/controls'
import { component, device, ObservableValue as Holder, type ObservableValue, peek, text } from '#client/core'
import { Button, DateTimePicker, DialogContent, DialogHeader, defineDialog, Form, makeForm } from '#client/ui'
import { reasonsToCloseDialog } from '#shared/constants/data-model/dialogs'
import { splitTime } from '#shared/exchange/read-time'
import { isSameResult } from './same-result'

type DateTime = Temporal.ZonedDateTime

export interface DateEditInput {
  title?: string
  date?: DateTime | null
  endDate?: DateTime | null
  hasTime?: boolean | null
  duration?: string | null
  reminder?: { offset?: string | null } | null
  showHasTime?: boolean
  showEndDate?: boolean
  showDuration?: boolean
  /** Guests have no reminders, whatever is asked for. */
  showReminder?: boolean
  /** False where a date must stay. */
  showClearDate?: boolean
  minDate?: DateTime | null
  /** Over a cell: whether Tab leads on to the next one. */
  onTab?(): boolean
}

const lastOffsetKey = 'TavrikDateEditDialog:last-reminder-offset'
const clearSelection = 'clear-selection'

/**
 * The one editor of a date: with a time, an end or a duration, and a reminder. Answers with all of it null when the user
 * takes the date away, and rejects when nothing changed.
 */
export const DateEditDialog = defineDialog<DateEditInput, DateEditResult>(
  'DateEditDialog',
  { size: 'small', isForm: true, submitOnEnter: true, maxHeightInDropdownMode: null },
  (props, scope, $dialog) => {
    const given = readInput(props as never)
    const storage = scope.service('LocalStorageService')
    const now = Temporal.Now.zonedDateTimeISO(scope.service('AuthenticationService').getTimezone())
    const offersReminder = given.showReminder !== false && scope.service('AuthenticationService').isRegistered()
    const form = makeForm(scope)

    const startDate$ = Holder<DateTime | null>(given.date ?? now)
    const endDate$ = Holder<DateTime | null>(given.endDate ?? null)
    const duration$ = Holder<string | null>(given.duration ?? null)
    const hasTime$ = Holder(Boolean(given.hasTime))
    const isRange$ = Holder(Boolean(given.endDate))
    const hasDuration$ = Holder(Boolean(given.duration))
    const hasReminder$ = Holder(Boolean(given.reminder))
    const offset$ = Holder<string | null>(given.reminder?.offset ?? storage.getItem(lastOffsetKey) ?? '1 day')
    const isTimeTouched$ = Holder(false)
    scope.own(hasTime$.onChange(() => isTimeTouched$.setValue(true)))
    /** Also today, which stands there from the start. */
    let isDayChosen = false
    scope.own(startDate$.onChange(() => (isDayChosen = true)))

    const read = (): DateEditResult => ({
      date: peek(startDate$),
      // Untouched it stays open, and the stored value decides.
      hasTime: peek(isTimeTouched$) ? peek(hasTime$) : (given.hasTime ?? null),
      endDate: peek(isRange$) ? peek(endDate$) : null,
      duration: peek(hasDuration$) ? peek(duration$) : null,
      reminder: peek(hasReminder$) && peek(offset$) ? { offset: peek(offset$) as string } : null,
    })
    const untouched = { ...given, date: now }

    $dialog.setCloseHandler(({ reasonToClose, isCancel, holdPress, resolve, reject }) => {
      if (reasonToClose === clearSelection)
        return resolve({ date: null, hasTime: null, endDate: null, duration: null, reminder: null })
      const isClickOutside = reasonToClose === reasonsToCloseDialog.clickOutside
      if (isCancel && !isClickOutside) return reject()
      if (!form.check()) return holdPress()
      const result = read()
      if (peek(offset$)) storage.setItem(lastOffsetKey, peek(offset$) as string)
      const isUntouched = !given.date && !isDayChosen && isSameResult(result, untouched)
      const isUnchanged = isSameResult(result, given) || (isClickOutside && isUntouched)
      return isUnchanged ? reject() : resolve(result)
    })
    // Beside its control it needs no head: a press elsewhere saves.
    if ($dialog.mode === 'dropdown' && !device.isPhone) $dialog.setHeaderVisibility(false)

    leaveByTabBehindFields(scope, {
      isLast(field) {
        const fields = [...document.querySelectorAll('.tavrik-date-edit .tavrik-ui-date-time-input input[type=text]')]
        // The time can be typed behind the day.
        return (
          field === fields.at(-1) ||
          (fields.length === 2 && field === fields[0] && splitTime(field.value).time !== undefined)
        )
      },
      onTab: () => form.check() && props.onTab(),
      close: () => void $dialog.submit(reasonsToCloseDialog.clickOutside),
    })

    const toggleTime = () => {
      const start = peek(startDate$)
      // A day that had no time begins at midnight, where hardly anything takes place.
      if (start && !given.hasTime && !peek(hasTime$) && !peek(isRange$) && start.equals(start.startOfDay()))
        startDate$.setValue(
          start.withPlainTime(now.toPlainTime().round({ smallestUnit: 'minute', roundingMode: 'floor' })),
        )
      hasTime$.setValue(!peek(hasTime$))
    }
    return () => (
      <>
        <DialogHeader title={given.title} submit={text('BUTTONS.SAVE')} />
        <DialogContent class="tavrik-date-edit">
          <Form of={form}>
            <DateTimePicker
              startDate$={startDate$}
              endDate$={given.showEndDate === false ? undefined : endDate$}
              duration$={given.showDuration === false ? undefined : duration$}
              isTimeSelection$={hasTime$}
              canAddTime={given.showHasTime !== false}
              isRangeSelection$={isRange$}
              isDurationSelection$={hasDuration$}
              minDate={given.minDate ?? undefined}
            />
            <div class="tavrik-date-edit__offers">
              {given.showHasTime !== false && (
                <Button kind="quiet" icon="clock" onPress={toggleTime}>
                  {text(hasTime$.getValue() ? 'DATE_EDIT.REMOVE_TIME' : 'DATE_EDIT.ADD_TIME')}
                </Button>
              )}
              {offersReminder && <ReminderOffer hasReminder$={hasReminder$} offset$={offset$} />}
              {given.showClearDate !== false && given.date && (
                <Button kind="quiet" icon="calendar-off" onPress={() => void $dialog.submit(clearSelection)}>
                  {text('DATE_EDIT.REMOVE_DATE')}
                </Button>
              )}
            </div>
          </Form>
        </DialogContent>
      </>
    )
  },
)

interface ReminderOfferProps {
  hasReminder$: ObservableValue<boolean>
  offset$: ObservableValue<string | null>
}

const ReminderOffer = component<ReminderOfferProps>('tavrikDateEditReminder', ({ hasReminder$, offset$ }) => {
  /** Whoever adds it goes on there: on the button, which now removes it, Enter would do so instead of saving. */
  let isAdded = false
  const toggle = () => {
    isAdded = !peek(hasReminder$)
    hasReminder$.setValue(isAdded)
  }
  return () => (
    <>
      <Button kind="quiet" icon="bell" onPress={toggle}>
        {text(hasReminder$.getValue() ? 'DATE_EDIT.REMOVE_REMINDER' : 'DATE_EDIT.REMIND_ME')}
      </Button>
      {hasReminder$.getValue() && (
        <ReminderOffsetControl offset$={offset$} autofocus={isAdded && { selectText: true }} />
      )}
    </>
  )
})

/** Read once: what happens outside changes nothing in an open dialog. */
const inputKeys = [
  'title',
  'date',
  'endDate',
  'hasTime',
  'duration',
  'reminder',
  'showHasTime',
  'showEndDate',
  'showDuration',
  'showReminder',
  'showClearDate',
  'minDate',
] as const
const readInput = (props: Record<`${keyof DateEditInput}$`, { getValue(): unknown }>): DateEditInput =>
  Object.fromEntries(inputKeys.map(key => [key, props[`${key}$`].getValue()]))

declare module '#client/ui' {
  interface Dialogs {
    DateEditDialog: typeof DateEditDialog
  }
}
