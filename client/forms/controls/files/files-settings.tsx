import { component, ObservableValue, peek, text } from '#client/core'
import { Field, NumberInput, TextField } from '#client/ui'
import { mimetypeIs } from '#shared/files/mimetypes'
import { findWrongMimetype } from '#shared/forms/accepted'
import { usualFileSize } from '#shared/forms/controls'
import { changeControl } from '../../settings/change'
import { CommonSettings } from '../../settings/common-settings'
import { FlagRows } from '../../settings/flag-rows'
import type { ControlSettingsProps } from '../control-view'

const megabyte = 1_000_000

export const FilesControlSettings = component<ControlSettingsProps>(
  'tavrikFormViewFileInputControlSettings',
  ({ control$ }) => {
    const size$ = ObservableValue<number | null>((peek(control$).maxFileSize ?? usualFileSize) / megabyte)
    return () => {
      const { accept } = control$.getValue()
      const wrong = findWrongMimetype(accept)
      const patterns = accept?.split(',').map(pattern => pattern.trim()) ?? []
      const size = size$.getValue()
      return (
        <>
          <CommonSettings
            control$={control$}
            settings={['title', 'description', 'placeholder', 'required', 'multiple']}
          />
          <Field
            label={text('FORM.SETTINGS.FILE_SIZE')}
            error={size === null || size <= 0 ? text('FORM.SETTINGS.FILE_SIZE_MISSING') : undefined}
          >
            <NumberInput
              value$={size$}
              onChange={typed => changeControl(control$, { maxFileSize: Math.round((typed ?? 0) * megabyte) })}
            />
          </Field>
          <TextField
            label={text('FORM.SETTINGS.FILE_TYPES')}
            hint={text('FORM.SETTINGS.FILE_TYPES_HINT')}
            placeholder="image/*, application/pdf"
            value={accept ?? ''}
            onChange={typed => changeControl(control$, { accept: typed || null })}
            error={wrong === undefined ? undefined : text('FORM.SETTINGS.FILE_TYPE_WRONG', { type: wrong })}
          />
          {(!accept || patterns.some(mimetypeIs.image)) && (
            <FlagRows control$={control$} flags={{ allowDrawings: 'FORM.SETTINGS.ALLOW_DRAWINGS' }} />
          )}
        </>
      )
    }
  },
)
