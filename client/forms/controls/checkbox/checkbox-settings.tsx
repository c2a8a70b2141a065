import { component } from '#client/core'
import { CommonSettings } from '../../settings/common-settings'
import { FlagRows } from '../../settings/flag-rows'
import type { ControlSettingsProps } from '../control-view'

export const CheckboxControlSettings = component<ControlSettingsProps>(
  'tavrikFormViewCheckboxInputControlSettings',
  ({ control$ }) =>
    () => (
      <>
        <CommonSettings control$={control$} settings={['title', 'description', 'placeholder', 'required']} />
        <FlagRows control$={control$} flags={{ defaultValue: 'FORM.SETTINGS.CHECKED_AT_FIRST' } as never} />
      </>
    ),
)
