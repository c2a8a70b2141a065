import { component, text } from '#client/core'
import { Notice } from '#client/ui'
import { CommonSettings } from '../../settings/common-settings'
import type { ControlSettingsProps } from '../control-view'

export const PersonsControlSettings = component<ControlSettingsProps>(
  'tavrikFormViewPersonsInputControlSettings',
  ({ control$, list$ }) =>
    () => (
      <>
        <CommonSettings
          control$={control$}
          settings={['title', 'description', 'placeholder', 'required', 'multiple']}
        />
        {list$.getValue().isPublic && <Notice>{text('FORM.SETTINGS.GUESTS_SEE_NOBODY')}</Notice>}
      </>
    ),
)
