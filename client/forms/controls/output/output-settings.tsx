import { component, peek, text } from '#client/core'
import { RichTextEditor } from '#client/rich-text'
import { FormErrorMessage } from '#client/ui'
import { changeControl } from '../../settings/change'
import type { ControlSettingsProps } from '../control-view'

export const OutputControlSettings = component<ControlSettingsProps>(
  'tavrikFormViewTextOutputControlSettings',
  ({ control$ }, scope) => {
    const error$ = scope.ComputedObservableValue(() =>
      control$.getValue().text?.trim() ? undefined : text('FORM.SETTINGS.TEXT_MISSING'),
    )
    const api = {
      getText: () => peek(control$).text ?? '',
      setText: (typed: string) => changeControl(control$, { text: typed, textType: 'markdown' }),
      getTextType: () => 'markdown' as const,
      setTextType: () => {},
    }
    return () => (
      <>
        <RichTextEditor textApi={api} label={text('TEXT_OUTPUT_CONTROL')} allowSwitchingTextType={false} autofocus />
        <FormErrorMessage message$={error$} />
      </>
    )
  },
)
