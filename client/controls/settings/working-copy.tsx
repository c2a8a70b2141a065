/** The settings of a field while its dialog is open: each is changed by itself, and all others stay as they are. */
import './settings.css'
import type { ComponentChildren } from 'preact'
import { component, type ObservableValue, peek } from '#client/core'
import { Checkbox } from '#client/ui'
import type { ListElement } from '#contract/lists'

type Part = 'elementData' | 'businessData'

export function changeSettings(
  element$: ObservableValue<ListElement>,
  part: Part,
  changes: Readonly<Record<string, unknown>>,
): void {
  const element = peek(element$)
  element$.setValue({ ...element, [part]: { ...element[part], ...changes } })
}

interface SettingCheckboxProps {
  element$: ObservableValue<ListElement>
  part: Part
  name: string
  isReadOnly?: boolean
  children: ComponentChildren
}

/** Yes or no. A setting that is missing counts as no. */
export const SettingCheckbox = component<SettingCheckboxProps>('tavrikSettingCheckbox', props => {
  const { element$ } = props
  return () => {
    const part = props.part$.getValue()
    const name = props.name$.getValue()
    const isOn = element$.getValue()[part]?.[name] === true
    return (
      <Checkbox
        value={isOn}
        isDisabled={props.isReadOnly$.getValue()}
        onChange={() => changeSettings(element$, part, { [name]: !isOn })}
      >
        {props.children$.getValue()}
      </Checkbox>
    )
  }
})

export const SettingOptions = ({ children }: { children: ComponentChildren }) => (
  <div class="tavrik-field-options">{children}</div>
)
