import { component, nameInSentence, text } from '#client/core'
import { Checkbox } from '#client/ui'
import { dateElementBusinessDataNow } from '#shared/constants/data-model/fields'
import type { FieldSettingsProps } from '../field-view'
import { changeSettings, SettingCheckbox, SettingOptions } from '../settings/working-copy'

export const DateElementSettings = component<FieldSettingsProps>('tavrikDateElementSettings', props => {
  const { element$ } = props
  return () => {
    const isReadOnly = props.isReadOnly$.getValue()
    const entryName = nameInSentence(props.list$.getValue(), 2)
    const isNow = element$.getValue().businessData?.date === dateElementBusinessDataNow
    return (
      <SettingOptions>
        {props.occasion$.getValue() !== 'converting' && (
          <>
            <Checkbox
              value={isNow}
              isDisabled={isReadOnly}
              onChange={() =>
                changeSettings(element$, 'businessData', { date: isNow ? null : dateElementBusinessDataNow })
              }
            >
              {text('ELEMENT_SETTINGS.DATE_IS_NOW', { entryName })}
            </Checkbox>
            <SettingCheckbox element$={element$} part="businessData" name="hasTime" isReadOnly={isReadOnly}>
              {text('ELEMENT_SETTINGS.DATE_HAS_TIME')}
            </SettingCheckbox>
          </>
        )}
        <SettingCheckbox element$={element$} part="elementData" name="highlightOverdue" isReadOnly={isReadOnly}>
          {text('ELEMENT_SETTINGS.HIGHLIGHT_OVERDUE')}
        </SettingCheckbox>
      </SettingOptions>
    )
  }
})
