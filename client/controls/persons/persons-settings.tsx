import '../field-input.css'
import { component, nameInSentence, ObservableValue, peek, text } from '#client/core'
import { Field } from '#client/ui'
import type { FieldSettingsProps, FieldValue } from '../field-view'
import { changeSettings, SettingCheckbox, SettingOptions } from '../settings/working-copy'
import { PersonsFieldInput } from './persons-input'

export const PersonsElementSettings = component<FieldSettingsProps>('tavrikPersonsElementSettings', props => {
  const { list$, element$ } = props
  // The input keeps the people beside their ids, so that it need not ask for them again. The field keeps ids alone.
  const value$ = ObservableValue<FieldValue>({ persons: (peek(element$).businessData?.persons as number[]) ?? [] })
  return () => {
    const isReadOnly = props.isReadOnly$.getValue()
    const list = list$.getValue()
    const named = { entryName: nameInSentence(list), entryNamePlural: nameInSentence(list, 2) }
    const label = text('ELEMENT_SETTINGS.DEFAULT_PERSONS', named)
    return (
      <>
        <Field label={label}>
          <PersonsFieldInput
            element$={element$}
            value$={value$}
            label={label}
            isDisabled={isReadOnly}
            onChange={({ persons }) => changeSettings(element$, 'businessData', { persons })}
          />
        </Field>
        <SettingOptions>
          <SettingCheckbox element$={element$} part="elementData" name="multiple" isReadOnly={isReadOnly}>
            {text('ELEMENT_SETTINGS.SEVERAL_PERSONS', named)}
          </SettingCheckbox>
          <SettingCheckbox element$={element$} part="elementData" name="assignToEntryCreator" isReadOnly={isReadOnly}>
            {text('ELEMENT_SETTINGS.ASSIGN_TO_CREATOR', named)}
          </SettingCheckbox>
        </SettingOptions>
      </>
    )
  }
})
