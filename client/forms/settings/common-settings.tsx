import { component, type ObservableValue, text } from '#client/core'
import { CheckboxRow, Field, ListSection, Select, TextAreaField, TextField } from '#client/ui'
import type { FormControl, Visibility } from '#shared/forms/controls'
import { changeControl } from './change'

type TextSetting = 'title' | 'description' | 'placeholder'
type Flag = 'required' | 'multiple' | 'readOnly'
interface CommonSettingsProps {
  control$: ObservableValue<FormControl>
  settings: readonly (TextSetting | Flag | 'visibility')[]
  /** Why one of them can't be changed. */
  fixed?: Partial<Record<Flag, string | undefined>>
}

const flagTexts = {
  required: 'FORM.SETTINGS.REQUIRED',
  multiple: 'FORM.SETTINGS.MULTIPLE',
  readOnly: 'FORM.SETTINGS.READ_ONLY',
} as const
const visibilities: readonly Visibility[] = ['visible', 'hidden', 'confirmationEmailOnly', 'formOnly']

/** What many types of questions can be set to. */
export const CommonSettings = component<CommonSettingsProps>(
  'tavrikFormViewCommonControlSettings',
  ({ control$, settings$, fixed$ }) => {
    const write = (name: TextSetting) => (typed: string) => changeControl(control$, { [name]: typed })
    return () => {
      const control = control$.getValue()
      const has = (name: CommonSettingsProps['settings'][number]) => settings$.getValue().includes(name)
      const flags = (Object.keys(flagTexts) as Flag[]).filter(has)
      return (
        <>
          {has('title') && (
            <TextField
              label={text('FORM.SETTINGS.TITLE')}
              value={control.title ?? ''}
              onChange={write('title')}
              autofocus={{ selectText: true }}
            />
          )}
          {has('description') && (
            <TextAreaField
              label={text('FORM.SETTINGS.DESCRIPTION')}
              value={control.description ?? ''}
              onChange={write('description')}
              trim={false}
            />
          )}
          {has('placeholder') && (
            <TextField
              label={text('FORM.SETTINGS.PLACEHOLDER')}
              value={control.placeholder ?? ''}
              onChange={write('placeholder')}
            />
          )}
          {flags.length > 0 && (
            <ListSection>
              {flags.map(name => (
                <CheckboxRow
                  key={name}
                  title={text(flagTexts[name])}
                  subTitle={fixed$.getValue()?.[name]}
                  isDisabled={fixed$.getValue()?.[name] !== undefined}
                  value={control[name] === true}
                  onChange={isOn => changeControl(control$, { [name]: isOn })}
                />
              ))}
            </ListSection>
          )}
          {has('visibility') && (
            <Field label={text('FORM.SETTINGS.VISIBILITY')}>
              <Select
                value={control.visibility ?? 'visible'}
                options={visibilities.map(value => ({ value, title: text(`FORM.VISIBILITY.${value}`) }))}
                onChange={visibility => changeControl(control$, { visibility })}
              />
            </Field>
          )}
        </>
      )
    }
  },
)
