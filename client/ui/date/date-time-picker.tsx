import './date.css'
import { component, directive, ObservableValue, peek, tavrikIsOnMobile, text } from '#client/core'
import { Button } from '../button/button'
import { FormContext, FormErrorMessage } from '../field/form'
import { type DateLimits, type DateTime, isAppointment, type RangeSelectionMode } from './calendar-logic'
import { DatePicker } from './date-picker'
import { DateTimeInput } from './date-time-input'
import { DurationInput } from './duration-input'

interface DateTimePickerProps extends DateLimits {
  startDate$: ObservableValue<DateTime | null>
  /** With it people may add an end. */
  endDate$?: ObservableValue<DateTime | null>
  /**
   * With it they may add a duration: a number, a blank and a unit. Null becomes the one that was last used on this
   * device.
   */
  duration$?: ObservableValue<string | null>
  isTimeSelection$?: ObservableValue<boolean>
  /** A time that is typed behind the day sets `isTimeSelection$`. */
  canAddTime?: boolean
  isRangeSelection$?: ObservableValue<boolean>
  isDurationSelection$?: ObservableValue<boolean>
  /** The form around it can't be saved while a date is missing or the end lies before the start. */
  required?: boolean
  showDatePicker?: boolean
}

const lastDurationKey = 'tavrikUiDateTimePicker:last-duration'

/** A date with all that belongs to it: typed above, chosen in the calendar below. */
export const DateTimePicker = component<DateTimePickerProps>('tavrikUiDateTimePicker', (props, scope) => {
  const {
    startDate$,
    endDate$,
    duration$,
    isTimeSelection$,
    isRangeSelection$,
    isDurationSelection$,
    required$,
    showDatePicker$,
  } = props
  const form = scope.find(FormContext)
  const selectionMode$ = ObservableValue<RangeSelectionMode>('selectStartDate')
  const canHaveEnd = peek(endDate$) !== undefined
  const canHaveDuration = peek(duration$) !== undefined
  if (canHaveDuration) rememberDuration()

  function rememberDuration(): void {
    const storage = scope.service('LocalStorageService')
    const usual = peek(isTimeSelection$) ? '1 hour' : '1 day'
    if (!peek(duration$)) duration$.setValue(storage.getItem(lastDurationKey) ?? usual)
    scope.own(duration$.stream(duration => duration && storage.setItem(lastDurationKey, duration)))
  }
  let picker: HTMLElement | undefined
  const knowPicker = directive((element: HTMLElement) => {
    picker = element
    return undefined
  })
  /**
   * Whoever adds a part goes on typing it, if they don't do so already. Fingers choose: there the keyboard would hide the
   * rest.
   */
  function goToNew(line: number, place = 0): void {
    if (tavrikIsOnMobile || (document.activeElement?.matches('input') && picker?.contains(document.activeElement)))
      return
    scope.after(0, () =>
      picker?.querySelectorAll('.tavrik-ui-date-time-input')[line]?.querySelectorAll('input')[place]?.select(),
    )
  }
  scope.own(
    isRangeSelection$.onChange(isRange => {
      if (isRange && peek(startDate$)) endDate$.setValue(peek(startDate$))
      selectionMode$.setValue(isRange ? 'selectEndDate' : 'selectStartDate')
      if (isRange) goToNew(1)
    }),
  )
  scope.own(isDurationSelection$.onChange(hasDuration => hasDuration && goToNew(1)))
  scope.own(isTimeSelection$.onChange(hasTime => hasTime && goToNew(0, 1)))
  const isSameDay = (one: DateTime, other: DateTime) => one.toPlainDate().equals(other.toPlainDate())
  const isBehind = (one: DateTime, other: DateTime) => Temporal.ZonedDateTime.compare(one, other) > 0
  /** When somebody began to type the start. */
  let before: { start: DateTime | null; end: DateTime | null } | undefined
  function begin(mode: RangeSelectionMode): void {
    selectionMode$.setValue(mode)
    before = mode === 'selectStartDate' ? { start: peek(startDate$), end: peek(endDate$) ?? null } : undefined
  }
  /**
   * As with a day that is pressed, a start behind the end takes that along, and so does an appointment that goes to another
   * day. Each key changes the start.
   */
  function moveEndAlong(typed: DateTime | null): void {
    const { start, end } = before ?? {}
    const isTyped = document.activeElement?.matches('input') && picker?.contains(document.activeElement)
    if (!isTyped || !typed || !start || !end || isBehind(start, end) || !peek(isRangeSelection$)) return
    // An appointment would last no time at all, where the next lesson begins when this one used to end.
    const isAtEnd = peek(isTimeSelection$) !== false && typed.equals(end)
    const isShort = isSameDay(start, end) || isAppointment(start, end)
    const isMoved = peek(isTimeSelection$) !== false && isShort && !isSameDay(start, typed)
    endDate$.setValue(
      isMoved || isAtEnd || isBehind(typed, end) ? end.add(start.until(typed, { largestUnit: 'day' })) : end,
    )
  }
  scope.own(startDate$.onChange(moveEndAlong))
  const removeEnd = () => {
    isRangeSelection$.setValue(false)
    endDate$.setValue(null)
  }

  const error$ = scope.ComputedObservableValue(() => {
    const start = startDate$.getValue()
    const end = endDate$.getValue()
    const isRange = isRangeSelection$.getValue()
    if (required$.getValue() === false) return null
    if (!start || (isRange && !end)) return text('VALUE_IS_REQUIRED')
    return isRange && end && Temporal.ZonedDateTime.compare(start, end) > 0 ? text('INVALID_DATE_RANGE') : null
  })

  return () => {
    const isRange = Boolean(isRangeSelection$.getValue())
    const hasDuration = canHaveDuration && Boolean(isDurationSelection$.getValue())
    const hasTime = isTimeSelection$.getValue() ?? true
    const drawInput = (value$: ObservableValue<DateTime | null>, label: string, mode: RangeSelectionMode) => (
      <DateTimeInput
        value$={value$}
        other$={isRange ? (mode === 'selectStartDate' ? endDate$ : startDate$) : undefined}
        label={label}
        showLabel={isRange || hasDuration}
        showTime={hasTime}
        isTimeAdded$={props.canAddTime$.getValue() ? isTimeSelection$ : undefined}
        active={isRange && selectionMode$.getValue() === mode}
        onFocus={() => begin(mode)}
      />
    )
    return (
      <div class="tavrik-ui-date-time-picker" ref={knowPicker}>
        {drawInput(startDate$, text('UI.DATE.START'), 'selectStartDate')}
        {isRange && drawInput(endDate$, text('UI.DATE.END'), 'selectEndDate')}
        {hasDuration && (
          <div class="tavrik-ui-date-time-input">
            <span class="tavrik-ui-date-time-input__label">{text('UI.DATE.DURATION')}</span>
            <DurationInput duration$={duration$} />
          </div>
        )}
        {form && <FormErrorMessage message$={error$} />}
        {(showDatePicker$.getValue() ?? true) && (
          <DatePicker
            startDate$={startDate$}
            endDate$={endDate$}
            isRangeSelection={isRange}
            selectionMode$={selectionMode$}
            minDate={peek(props.minDate$)}
            maxDate={peek(props.maxDate$)}
          />
        )}
        <div class="tavrik-ui-date-time-picker__offers">
          {canHaveEnd && !hasDuration && (
            <Button
              kind="quiet"
              icon={isRange ? 'x' : 'plus'}
              onPress={isRange ? removeEnd : () => isRangeSelection$.setValue(true)}
            >
              {text(isRange ? 'UI.DATE.REMOVE_END' : 'UI.DATE.ADD_END')}
            </Button>
          )}
          {canHaveDuration && !isRange && (
            <Button
              kind="quiet"
              icon={hasDuration ? 'x' : 'plus'}
              onPress={() => isDurationSelection$.setValue(!hasDuration)}
            >
              {text(hasDuration ? 'UI.DATE.REMOVE_DURATION' : 'UI.DATE.ADD_DURATION')}
            </Button>
          )}
        </div>
      </div>
    )
  }
})
