import { component } from '#client/core'
import { CommonSettings } from '../../settings/common-settings'
import { FlagRows } from '../../settings/flag-rows'
import type { ControlSettingsProps } from '../control-view'

export const DateControlSettings = component<ControlSettingsProps>(
  'tavrikFormViewDateInputControlSettings',
  ({ control$ }) =>
    () => (
      <>
        <CommonSettings control$={control$} settings={['title', 'description', 'required']} />
        <FlagRows
          control$={control$}
          flags={{
            showHasTime: 'FORM.SETTINGS.WITH_TIME',
            showEndDate: 'FORM.SETTINGS.WITH_END',
            ...(!control$.getValue().showEndDate && { showDuration: 'FORM.SETTINGS.WITH_DURATION' as const }),
            showInlinePicker: 'FORM.SETTINGS.OPEN_CALENDAR',
          }}
        />
      </>
    ),
)
