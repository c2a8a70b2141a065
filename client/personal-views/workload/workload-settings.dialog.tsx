import { ObservableValue, peek, text } from '#client/core'
import { DialogContent, DialogHeader, defineDialog, FieldRow, ListSection, NumberInput, SwitchRow } from '#client/ui'
import type { WorkloadRules } from '#client/viewModi/workload'

interface WorkloadSettingsInput {
  rules: WorkloadRules
  save: (changed: Partial<WorkloadRules>) => void
}

/** What a working day is. Each change counts at once. */
export const WorkloadSettingsDialog = defineDialog<WorkloadSettingsInput>(
  'WorkloadSettingsDialog',
  { size: 'small', isForm: false },
  ({ rules$, save }, scope) => {
    const given = peek(rules$)
    const saturdays$ = ObservableValue(given.excludeSaturdays)
    const sundays$ = ObservableValue(given.excludeSundays)
    const hours$ = ObservableValue<number | null>(given.maxWorkloadPerDayAndUser)
    scope.own(saturdays$.onChange(excludeSaturdays => save({ excludeSaturdays })))
    scope.own(sundays$.onChange(excludeSundays => save({ excludeSundays })))
    scope.own(
      hours$.onChange(hours => {
        if (hours !== null && hours >= 0 && hours <= 24) save({ maxWorkloadPerDayAndUser: hours })
      }),
    )
    return () => (
      <>
        <DialogHeader title={text('PLANNING.SETTINGS')} />
        <DialogContent>
          <ListSection>
            <FieldRow label={text('PLANNING.HOURS_PER_DAY')}>
              <NumberInput value$={hours$} min={0} max={24} />
            </FieldRow>
            <SwitchRow title={text('PLANNING.FREE_SATURDAYS')} value$={saturdays$} />
            <SwitchRow title={text('PLANNING.FREE_SUNDAYS')} value$={sundays$} />
          </ListSection>
        </DialogContent>
      </>
    )
  },
)

declare module '#client/ui' {
  interface Dialogs {
    WorkloadSettingsDialog: typeof WorkloadSettingsDialog
  }
}
