import './rows.css'
import type { ComponentChildren } from 'preact'
import { component, ObservableValue } from '#client/core'
import type { Bound } from '../controls/bound'
import { type FieldProps, fieldState } from '../field/field'
import { split } from '../field/text-field'
import { Icon } from '../icons/icon'
import type { IconName } from '../icons/names'
import { DynamicInput } from '../input/dynamic-input'
import { Input, type InputProps } from '../input/input'
import { classes } from '../styles/classes'

interface FieldRowProps extends FieldProps {
  /** Takes the place of the label while the row has a value or the focus. */
  activeLabel?: string
  icon?: IconName
  /** At the end of the row: a unit, a button that proposes values. */
  right?: ComponentChildren
}

/**
 * A row that is typed into. Its name stands where the value will be, and makes room for it. Any control that fits a
 * `Field` fits in.
 */
export const FieldRow = component<FieldRowProps & { children: ComponentChildren }>(
  'tavrikUiListRowInput',
  (props, scope) => {
    const { label$, activeLabel$, hint$, icon$, right$, children$ } = props
    const { id, noteId, isEmpty$, activeErrorMessage$ } = fieldState(props, scope)
    const isFocused$ = ObservableValue(false)

    return () => {
      const icon = icon$.getValue()
      const error = activeErrorMessage$.getValue()
      const hint = hint$.getValue()
      const isActive = isFocused$.getValue() || !isEmpty$.getValue()
      return (
        <div
          class={classes(
            'tavrik-ui-list__row tavrik-ui-list__row-input ui-row ui-row--field',
            isActive && 'tavrik-ui-list__row-input--active',
            error && 'ui-row--invalid',
          )}
          onFocusIn={() => isFocused$.setValue(true)}
          onFocusOut={() => isFocused$.setValue(false)}
        >
          {icon && <Icon name={icon} />}
          <div class="ui-row__main">
            <label class="tavrik-ui-list__row__input-label" for={id}>
              {(isActive && activeLabel$.getValue()) || label$.getValue()}
            </label>
            {children$.getValue()}
            {(error || hint) && (
              <span id={noteId} class={error ? 'ui-field__error' : 'ui-field__hint'} role={error ? 'alert' : undefined}>
                {error || hint}
              </span>
            )}
          </div>
          {right$.getValue()}
        </div>
      )
    }
  },
)

type ListRowInputProps = FieldRowProps &
  Pick<InputProps, 'type' | 'onEnter' | 'onEsc' | 'blurOnEnter' | 'blurOnEsc' | 'onCommit' | 'onBlur' | 'autofocus'> & {
    isMultiline?: boolean
  }

/** A row for text. Numbers, passwords and choices stand in a `FieldRow`. */
export function ListRowInput({ activeLabel, icon, right, isMultiline, ...props }: Bound<string> & ListRowInputProps) {
  const { field, control } = split(props)
  return (
    <FieldRow {...field} activeLabel={activeLabel} icon={icon} right={right}>
      {isMultiline ? (
        <DynamicInput isPlain {...(control as Bound<string>)} />
      ) : (
        <Input {...(control as Bound<string>)} />
      )}
    </FieldRow>
  )
}
