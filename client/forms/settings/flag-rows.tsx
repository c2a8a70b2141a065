import type { ObservableValue, TextKey } from '#client/core'
import { text } from '#client/core'
import { CheckboxRow, ListSection } from '#client/ui'
import type { FormControl } from '#shared/forms/controls'
import { changeControl } from './change'

type FlagName = {
  [Name in keyof FormControl]-?: NonNullable<FormControl[Name]> extends boolean ? Name : never
}[keyof FormControl]

interface FlagRowsProps {
  control$: ObservableValue<FormControl>
  flags: Partial<Record<FlagName, TextKey>>
}

/** Yes or no, one row each. */
export const FlagRows = ({ control$, flags }: FlagRowsProps) => (
  <ListSection>
    {(Object.entries(flags) as [FlagName, TextKey][]).map(([name, key]) => (
      <CheckboxRow
        key={name}
        title={text(key)}
        value={control$.getValue()[name] === true}
        onChange={isOn => changeControl(control$, { [name]: isOn })}
      />
    ))}
  </ListSection>
)
