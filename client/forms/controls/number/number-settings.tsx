import { component, ObservableValue, peek, text } from '#client/core'
import { Field, FormErrorMessage, NumberInput, Select } from '#client/ui'
import { changeControl } from '../../settings/change'
import { CommonSettings } from '../../settings/common-settings'
import type { ControlSettingsProps } from '../control-view'

export const NumberControlSettings = component<ControlSettingsProps>(
  'tavrikFormViewNumberInputControlSettings',
  ({ control$ }, scope) => {
    const bounds = {
      min: ObservableValue<number | null>(peek(control$).min ?? null),
      max: ObservableValue<number | null>(peek(control$).max ?? null),
    }
    const error$ = scope.ComputedObservableValue(() => {
      const { uiType, min, max } = control$.getValue()
      if (typeof min === 'number' && typeof max === 'number' && min > max) return text('FORM.SETTINGS.MIN_ABOVE_MAX')
      const isMissing = typeof min !== 'number' || typeof max !== 'number'
      return uiType === 'range' && isMissing ? text('FORM.SETTINGS.SLIDER_NEEDS_BOUNDS') : undefined
    })
    return () => (
      <>
        <CommonSettings control$={control$} settings={['title', 'description', 'placeholder', 'required']} />
        <Field label={text('FORM.SETTINGS.NUMBER_TYPE')}>
          <Select
            value={control$.getValue().uiType === 'range' ? 'range' : 'number'}
            options={[
              { value: 'number' as const, title: text('ELEMENTCATEGORIES.NUMBER') },
              { value: 'range' as const, title: text('FORM.SETTINGS.SLIDER') },
            ]}
            onChange={uiType => changeControl(control$, { uiType: uiType === 'range' ? 'range' : 'number' })}
          />
        </Field>
        <Field label={text('AGGREGATION_MODI.MIN')}>
          <NumberInput value$={bounds.min} onChange={min => changeControl(control$, { min })} />
        </Field>
        <Field label={text('AGGREGATION_MODI.MAX')}>
          <NumberInput value$={bounds.max} onChange={max => changeControl(control$, { max })} />
        </Field>
        <FormErrorMessage message$={error$} />
      </>
    )
  },
)
