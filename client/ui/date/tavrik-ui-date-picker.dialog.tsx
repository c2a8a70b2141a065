/*
 * Shows a date picker in a small dialog and resolves with the date held when it closes. The picker
 * and the close handler share one observable, so no confirming step is needed.
 */
import { type ObservableValue, text } from '#client/core'
import { defineDialog } from '../dialog/dialog'
import type { DateTime } from './calendar-logic'
import { DatePicker, type PickerSelectionMode } from './date-picker'
import { nowFor } from './now'

interface DatePickerInput {
  /** Follows every click, before the dialog closes too. */
  selectedDate$?: ObservableValue<DateTime>
  pickerSelectionMode?: PickerSelectionMode
}

/** The calendar alone. However people leave it, the day that they chose last counts. */
export const TavrikUiDatePickerDialog = defineDialog<DatePickerInput, { date: DateTime }>(
  'TavrikUiDatePickerDialog',
  { title: () => text('VIEW_MODI.CALENDAR'), size: 'small', isForm: false },
  ({ selectedDate$, pickerSelectionMode$ }, scope, $dialog) => {
    // Filled before the first drawing, so that closing without a click still resolves with a date:
    // the present moment.
    if (!selectedDate$.getValue()) selectedDate$.setValue(nowFor(scope))
    $dialog.setCloseHandler(({ resolve }) => resolve({ date: selectedDate$.getValue() }))
    return () => (
      <div class="tavrik-ui-date-picker-dialog_row">
        <DatePicker
          startDate$={selectedDate$ as ObservableValue<DateTime | null>}
          pickerSelectionMode={pickerSelectionMode$.getValue()}
        />
      </div>
    )
  },
)

/**
 * Adds the dialog to the Dialogs interface by declaration merging, under its own name.
 */
declare module '#client/ui' {
  interface Dialogs {
    TavrikUiDatePickerDialog: typeof TavrikUiDatePickerDialog
  }
}
