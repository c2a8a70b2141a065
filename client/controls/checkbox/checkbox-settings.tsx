import { component, nameInSentence, text } from '#client/core'
import type { FieldSettingsProps } from '../field-view'
import { SettingCheckbox } from '../settings/working-copy'

export const CheckboxElementSettings = component<FieldSettingsProps>('tavrikCheckboxElementSettings', props => () => {
  if (props.occasion$.getValue() === 'converting') return null
  return (
    <SettingCheckbox
      element$={props.element$}
      part="businessData"
      name="checked"
      isReadOnly={props.isReadOnly$.getValue()}
    >
      {text('ELEMENT_SETTINGS.CHECKED_BY_DEFAULT', { entryName: nameInSentence(props.list$.getValue(), 2) })}
    </SettingCheckbox>
  )
})
