import { component, nameInSentence, text } from '#client/core'
import type { FieldSettingsProps } from '../field-view'
import { SettingCheckbox, SettingOptions } from '../settings/working-copy'

export const SubentriesElementSettings = component<FieldSettingsProps>(
  'tavrikSubentriesElementSettings',
  props => () => {
    const { element$ } = props
    const isReadOnly = props.isReadOnly$.getValue()
    const list = props.list$.getValue()
    const named = { entryName: nameInSentence(list), entryNamePlural: nameInSentence(list, 2) }
    return (
      <SettingOptions>
        <SettingCheckbox element$={element$} part="elementData" name="showPath" isReadOnly={isReadOnly}>
          {text('ELEMENT_SETTINGS.SHOW_PATH', named)}
        </SettingCheckbox>
        <SettingCheckbox element$={element$} part="elementData" name="allowSearch" isReadOnly={isReadOnly}>
          {text('ELEMENT_SETTINGS.ALLOW_SEARCH', named)}
        </SettingCheckbox>
        <SettingCheckbox element$={element$} part="businessData" name="connected" isReadOnly={isReadOnly}>
          {text('ELEMENT_SETTINGS.CONNECTED_BY_DEFAULT', named)}
        </SettingCheckbox>
      </SettingOptions>
    )
  },
)
