import { component } from '#client/core'
import { CommonSettings } from '../../settings/common-settings'
import type { ControlSettingsProps } from '../control-view'

export const PersonsControlSettings = component<ControlSettingsProps>(
  'tavrikFormViewPersonsInputControlSettings',
  ({ control$ }) =>
    () => (
      <CommonSettings control$={control$} settings={['title', 'description', 'placeholder', 'required', 'multiple']} />
    ),
)
