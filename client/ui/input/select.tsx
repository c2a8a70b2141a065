import './input.css'
import type { VNode } from 'preact'
import { component } from '#client/core'
import { type Bound, type BoundInside, change } from '../controls/bound'
import { attributesFrom, fieldAround } from '../field/field-around'
import { Icon } from '../icons/icon'

export interface SelectOption<T> {
  value: T
  title: string
  isDisabled?: boolean
}

interface SelectProps<T> {
  options: readonly SelectOption<T>[]
  /** Names it where no field or row around it does. */
  label?: string
  /** Stands there while no option has the value. */
  placeholder?: string
  isDisabled?: boolean
}

/** One value out of a few that need no pictures or search. On phones it opens the system's own list. */
export const Select = component<BoundInside<unknown> & SelectProps<unknown>>('tavrikUiSelect', (props, scope) => {
  const { value$, options$, label$, placeholder$, isDisabled$ } = props
  const field = fieldAround(scope)
  const chosen$ = scope.ComputedObservableValue(() =>
    options$.getValue().findIndex(({ value }) => value === value$.getValue()),
  )
  field?.follow({ isEmpty$: scope.ComputedObservableValue(() => chosen$.getValue() < 0) })
  return () => (
    <span class="ui-input ui-select" aria-invalid={field?.isInvalid$.getValue()}>
      <select
        value={chosen$.getValue()}
        aria-label={label$.getValue()}
        disabled={isDisabled$.getValue()}
        {...attributesFrom(field)}
        onChange={event => change(props, options$.getValue()[Number(event.currentTarget.value)]?.value)}
      >
        {chosen$.getValue() < 0 && (
          <option value={-1} disabled>
            {placeholder$.getValue()}
          </option>
        )}
        {options$.getValue().map(({ title, isDisabled }, index) => (
          <option key={index} value={index} disabled={isDisabled}>
            {title}
          </option>
        ))}
      </select>
      <Icon name="selector" />
    </span>
  )
}) as unknown as <T>(props: Bound<T> & SelectProps<T>) => VNode
