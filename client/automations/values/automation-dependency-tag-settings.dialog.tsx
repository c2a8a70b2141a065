import { DURATION_UNITS, type DurationUnitOption, nameOfUnit } from '#client/controls'
import { ObservableValue, peek, text } from '#client/core'
import { DialogContent, DialogHeader, defineDialog, Field, NumberInput, Select, TextField } from '#client/ui'
import type { EntryValueTypes } from '#contract/entries'
import { type DependencyType, dependencyTypes } from '#shared/constants/data-model/fields'
import { splitDurationString } from '#shared/dates/durations'

type DependencyTag = NonNullable<EntryValueTypes['tags']>[string]
const types = Object.values(dependencyTypes)
const { DAY, WEEK, YEAR } = DURATION_UNITS
const units: readonly DurationUnitOption[] = [DAY, WEEK, YEAR]

/** How an entry waits for another: which end for which, and with how much time between them. */
export const AutomationDependencyTagSettingsDialog = defineDialog<{ tag?: DependencyTag }, DependencyTag>(
  'AutomationDependencyTagSettingsDialog',
  { size: 'small', isForm: true, submitOnEnter: true, maxHeightInDropdownMode: null },
  ({ tag$ }, _, $dialog) => {
    const tag = peek(tag$)
    const [number = 0, unitName] = splitDurationString(tag?.lag) ?? []
    const type$ = ObservableValue<string>(dependencyTypes[tag?.type as DependencyType]?.type ?? 'sf')
    const amount$ = ObservableValue<number | null>(Math.abs(number))
    const unit$ = ObservableValue((units.find(({ value }) => value === unitName) ?? DAY).value)
    const sign$ = ObservableValue<1 | -1>(number < 0 ? -1 : 1)
    const text$ = ObservableValue(tag?.text ?? '')

    $dialog.onSubmit(resolve => {
      const amount = Math.abs(Math.trunc(peek(amount$) ?? 0)) * peek(sign$)
      // Nothing has no direction.
      resolve({ type: peek(type$), lag: `${amount || 0} ${peek(unit$)}`, text: peek(text$) })
    })
    return () => (
      <>
        <DialogHeader title={text('DEPENDENCIES.DEPENDENCY_DETAILS')} submit={text('BUTTONS.SAVE')} />
        <DialogContent>
          <div class="ui-form">
            <Field label={text('DEPENDENCIES.TYPE')}>
              <Select
                value$={type$}
                options={types.map(({ type, titleTranslateId }) => ({
                  value: type as string,
                  title: text(titleTranslateId),
                }))}
              />
            </Field>
            <div class="tavrik-automation-value__line">
              <NumberInput value$={amount$} min={0} label={text('DEPENDENCIES.LAG')} />
              <span class="tavrik-automation-value__unit">
                <Select
                  value$={unit$}
                  label={text('REMINDERS.OFFSET_CONTROL.UNIT_PLACEHOLDER')}
                  options={units.map(unit => ({
                    value: unit.value,
                    title: nameOfUnit(unit, amount$.getValue() ?? 0),
                  }))}
                />
              </span>
              <span class="tavrik-automation-value__unit">
                <Select
                  value$={sign$}
                  label={text('DEPENDENCIES.TYPE')}
                  options={[
                    { value: 1, title: text('DEPENDENCIES.LAG') },
                    { value: -1, title: text('DEPENDENCIES.LEAD') },
                  ]}
                />
              </span>
            </div>
            <TextField label={text('DEPENDENCIES.NOTE')} value$={text$} />
          </div>
        </DialogContent>
      </>
    )
  },
)

declare module '#client/ui' {
  interface Dialogs {
    AutomationDependencyTagSettingsDialog: typeof AutomationDependencyTagSettingsDialog
  }
}
