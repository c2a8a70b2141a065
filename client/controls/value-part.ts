import { type Live, type Observable, peek, type Scope } from '#client/core'
import type { FieldInputProps, FieldValue } from './field-view'

/** One key of a field's value, for inputs that have a single one. */
export function makeValuePart<Key extends keyof FieldValue>(
  scope: Scope,
  { value$, onChange }: Pick<Live<FieldInputProps>, 'value$' | 'onChange'>,
  key: Key,
): { value$: Observable<FieldValue[Key]>; set(part: FieldValue[Key], more?: FieldValue): void } {
  return {
    value$: scope.ComputedObservableValue(() => value$.getValue()?.[key]),
    set(part, more) {
      const value = { ...peek(value$), [key]: part, ...more }
      value$.setValue(value)
      onChange(value)
    },
  }
}
