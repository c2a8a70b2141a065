/*
 * Draws a password input with a button inside it that switches between hidden and readable text.
 * The password itself stays in the caller's `value$`, and changes and commits go straight to the
 * caller's handlers. The one state kept here is whether the text is shown, which picks the input
 * type, the icon and the button's label.
 */
import { component, ObservableValue, text } from '#client/core'
import { Button } from '../button/button'
import type { BoundControl, BoundInside } from '../controls/bound'
import { Input, type InputProps } from './input'

interface PasswordInputProps extends Pick<InputProps, 'label' | 'placeholder' | 'autofocus' | 'onCommit'> {
  /** For the browser's password manager: it offers what it knows, or proposes a new one. */
  isNew?: boolean
}

/** Hidden, until its button shows it. */
export const PasswordInput = component<BoundInside<string> & PasswordInputProps>('tavrikUiPasswordInput', props => {
  // Made in the outer function, so that drawing again does not hide the text.
  const isShown$ = ObservableValue(false)
  return () => {
    const isShown = isShown$.getValue()
    return (
      <Input
        value$={props.value$}
        type={isShown ? 'text' : 'password'}
        label={props.label$.getValue()}
        placeholder={props.placeholder$.getValue()}
        autofocus={props.autofocus$.getValue()}
        attributes={{ autocomplete: props.isNew$.getValue() ? 'new-password' : 'current-password', spellcheck: false }}
        onChange={props.onChange}
        onCommit={props.onCommit}
      >
        <Button
          kind="quiet"
          size="s"
          icon={isShown ? 'eye-off' : 'eye'}
          label={text(isShown ? 'UI.PASSWORD.HIDE' : 'UI.PASSWORD.SHOW')}
          onPress={() => isShown$.setValue(!isShown)}
        />
      </Input>
    )
  }
}) as BoundControl<string, PasswordInputProps>
