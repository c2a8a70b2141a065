import { component, peek, text } from '#client/core'
import { Button, DateSettingsContext, DialogToggle } from '#client/ui'
import { getDateDisplayString } from '#shared/dates/display'
import type { FieldInputProps, FieldValue } from '../field-view'
import { toDialogDates, toFieldValue } from './date-result'

export const DateFieldInput = component<FieldInputProps>('tavrikDateFieldInput', (props, scope) => {
  const { element$, value$, onChange, label$ } = props
  const dialogs = scope.service('TavrikUiDialogService')
  const settings = () => scope.service('AuthenticationService').getUserSettings()
  const timezone = () => scope.find(DateSettingsContext)?.getValue().timezone
  const shown = () => {
    const { date: startDate, ...value } = value$.getValue() ?? {}
    return getDateDisplayString({
      ...value,
      startDate,
      userSettings: settings(),
      locale: settings().language,
      timezone: timezone(),
    })
  }
  const set = (changes: FieldValue) => {
    const value = { ...peek(value$), ...changes }
    value$.setValue(value)
    onChange(value)
  }
  const pick = () =>
    dialogs.createDialog(
      'DateEditDialog',
      {
        title: element$.getValue().name,
        ...toDialogDates(peek(value$) ?? {}, timezone()),
        reminder: null,
        showReminder: false,
      },
      { mode: 'dropdown' },
    )
  return () => (
    <DialogToggle
      opens={pick}
      isDisabled={props.isDisabled$.getValue()}
      onResult={({ reminder: _, ...dates }) => set(toFieldValue(dates))}
    >
      <Button icon="calendar" disabled={props.isDisabled$.getValue()} aria-label={label$.getValue()}>
        {shown() || (props.placeholder$.getValue() ?? text('CONTROLS.DATE.DATE_PLACEHOLDER'))}
      </Button>
    </DialogToggle>
  )
})
