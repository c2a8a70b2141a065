import { component, ObservableValue, peek, text } from '#client/core'
import { Button, Field, MenuToggle, NumberInput, Select, TextField } from '#client/ui'
import type { TextType } from '#shared/forms/controls'
import { readPattern } from '#shared/forms/texts'
import { changeControl } from '../../settings/change'
import { CommonSettings } from '../../settings/common-settings'
import { FlagRows } from '../../settings/flag-rows'
import type { ControlSettingsProps } from '../control-view'

const textTypes: readonly TextType[] = ['plain', 'html', 'markdown']
const suggestions = [
  { name: 'FORM.PATTERN.TIME', pattern: '[0-9]?[0-9]:[0-9][0-9]', example: '17:50' },
  { name: 'FORM.PATTERN.PHONE', pattern: '(\\+(?:[0-9] ?){6,14}[0-9])', example: '+49 123 456789' },
  { name: 'FORM.PATTERN.ZIP', pattern: '\\d{5}-\\d{4}|\\d{5}', example: '90807, 92064-3404' },
  { name: 'FORM.PATTERN.NAME', pattern: '([\\w\\-]+)\\s*,\\s*(\\w+)\\s*', example: 'Doe, John' },
] as const

export const TextControlSettings = component<ControlSettingsProps>(
  'tavrikFormViewTextInputControlSettings',
  ({ control$ }, scope) => {
    const limit$ = ObservableValue<number | null>(peek(control$).maxLength ?? null)
    const setPattern = (pattern: string) => changeControl(control$, { pattern: pattern || null })
    scope.own(
      control$.onChange(({ multiline, textType }) => {
        if (!multiline && textType !== 'plain') changeControl(control$, { textType: 'plain' })
      }),
    )
    return () => {
      const { multiline, textType, pattern, patternErrorMessage } = control$.getValue()
      return (
        <>
          <CommonSettings control$={control$} settings={['title', 'description', 'placeholder', 'required']} />
          <FlagRows control$={control$} flags={{ multiline: 'FORM.SETTINGS.MULTILINE' }} />
          {multiline && (
            <Field label={text('FORM.SETTINGS.TEXT_TYPE')}>
              <Select
                value={textType ?? 'plain'}
                options={textTypes.map(value => ({ value, title: text(`FORM.TEXT_TYPE.${value}`) }))}
                onChange={chosen => changeControl(control$, { textType: chosen })}
              />
            </Field>
          )}
          <Field label={text('CHARACTER_LIMIT')}>
            <NumberInput
              value$={limit$}
              min={0}
              onChange={limit => changeControl(control$, { maxLength: limit === null ? null : Math.floor(limit) })}
            />
          </Field>
          <TextField
            label={text('FORM.SETTINGS.PATTERN')}
            hint={text('FORM.SETTINGS.PATTERN_HINT')}
            value={pattern ?? ''}
            onChange={setPattern}
            error={readPattern(pattern) === null ? text('FORM.SETTINGS.PATTERN_INVALID') : undefined}
          >
            <MenuToggle
              items={() =>
                suggestions.map(suggestion => ({
                  title: text(suggestion.name),
                  subtitle: suggestion.example,
                  onPress: () => setPattern(suggestion.pattern),
                }))
              }
            >
              <Button kind="quiet" size="s" icon="chevron-down" label={text('FORM.SETTINGS.PATTERN_EXAMPLES')} />
            </MenuToggle>
          </TextField>
          {pattern && (
            <TextField
              label={text('FORM.SETTINGS.PATTERN_MESSAGE')}
              placeholder={text('INPUT_DOES_NOT_MATCH_PATTERN')}
              value={patternErrorMessage ?? ''}
              onChange={typed => changeControl(control$, { patternErrorMessage: typed || null })}
            />
          )}
        </>
      )
    }
  },
)
