/*
 * Pairs names with functions that each draw a date control in one state, from values fixed in
 * March 2026 or from none. States whose observables have to outlast a redraw are components of
 * their own: they create them once in the setup and hand them to the control, which writes into
 * them. The others create theirs while they are drawn.
 */
import type { VNode } from 'preact'
import { component, ObservableValue } from '#client/core'
import { Button } from '../button/button'
import { DialogToggle } from '../dialog/toggle'
import type { DateTime } from './calendar-logic'
import { DatePicker } from './date-picker'
import { DateTimeInput } from './date-time-input'
import { DateTimePicker } from './date-time-picker'

export const title = 'Dates'

/**
 * Fixed to UTC, so '2026-03-19' is half past two there, whatever the zone of the machine.
 */
const on = (day: string) => Temporal.ZonedDateTime.from(`${day}T14:30[UTC]`)

/**
 * The dialog gets the observable itself. The button reads it while it is drawn, so its text
 * follows the day that is chosen.
 */
const InDialog = component('sampleDatePickerDialog', (_, scope) => {
  const dialogs = scope.service('TavrikUiDialogService')
  const selectedDate$ = ObservableValue<DateTime>(on('2026-03-19'))
  return (): VNode => (
    <DialogToggle
      opens={() => dialogs.createDialog('TavrikUiDatePickerDialog', { selectedDate$ }, { mode: 'dropdown' })}
    >
      <Button icon="calendar">{selectedDate$.getValue().toPlainDate().toString()}</Button>
    </DialogToggle>
  )
})

/**
 * End and duration are handed over but neither is switched on, so the picker offers to add either.
 */
const Due = component('sampleDue', () => {
  const startDate$ = ObservableValue<DateTime | null>(on('2026-03-19'))
  const endDate$ = ObservableValue<DateTime | null>(null)
  const duration$ = ObservableValue<string | null>('2 week')
  return () => <DateTimePicker startDate$={startDate$} endDate$={endDate$} duration$={duration$} />
})
const Trip = component('sampleTrip', () => {
  const startDate$ = ObservableValue<DateTime | null>(on('2026-03-12'))
  const endDate$ = ObservableValue<DateTime | null>(on('2026-03-24'))
  return () => <DateTimePicker startDate$={startDate$} endDate$={endDate$} isRangeSelection$={ObservableValue(true)} />
})

/**
 * Functions, so that no control is created before its state is drawn.
 */
export const states = {
  'A date with all that belongs to it': () => <Due />,
  'A range': () => <Trip />,
  'A day within limits': () => (
    <DatePicker
      startDate$={ObservableValue<DateTime | null>(on('2026-03-19'))}
      minDate={on('2026-03-05')}
      maxDate={on('2026-03-27')}
    />
  ),
  'A month': () => (
    <DatePicker startDate$={ObservableValue<DateTime | null>(on('2026-03-19'))} pickerSelectionMode="month" />
  ),
  'Typed only': () => (
    <DateTimeInput label="Start" value$={ObservableValue<DateTime | null>(null)} showLabel showTime />
  ),
  'Beside a control': () => <InDialog />,
}
