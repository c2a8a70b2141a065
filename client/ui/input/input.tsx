import './input.css'
import type { ComponentChildren, InputHTMLAttributes, TargetedKeyboardEvent } from 'preact'
import { component, tavrikIsOnMobile, text } from '#client/core'
import type { Bound, BoundControl, BoundInside } from '../controls/bound'
import { attributesFrom, fieldAround } from '../field/field-around'
import { Icon } from '../icons/icon'
import type { IconName } from '../icons/names'
import { Spinner } from '../load/spinner'
import { type Autofocus, autofocused, wantsFocus } from './autofocus'
import { fieldKeys, type HeardKeys, heard, type KeyProps, keyOf, typedSince } from './typing'

export interface InputProps extends KeyProps {
  type?: 'text' | 'email' | 'url' | 'tel' | 'password'
  /** Names it where no field or row around it does. */
  label?: string
  placeholder?: string
  icon?: IconName
  /** A button that empties it, where there is a mouse. */
  clearable?: boolean
  isLoading?: boolean
  isDisabled?: boolean
  /** The text was changed, and now the field is left or Enter pressed. */
  onCommit?: (text: string) => void
  onFocus?: (text: string) => void
  onBlur?: (text: string) => void
  autofocus?: Autofocus
  /** Whatever else a native input takes: `maxLength`, `autocomplete`, `inputMode`. */
  attributes?: Extract<InputHTMLAttributes<HTMLInputElement>, { type?: 'text' }>
  /** Stands behind the text: a button, a unit. */
  children?: ComponentChildren
}

/** Short numbers are mostly proposed, such as “Every 1 week”: whoever taps there and types 3 does not mean 13. */
const wishOf = (wish: Autofocus | undefined, attributes: InputProps['attributes']): Autofocus | undefined =>
  ['numeric', 'decimal'].includes(String(attributes?.inputMode))
    ? { onDesktop: Boolean(wish), ...(typeof wish === 'object' && wish), selectText: true }
    : wish

const InputInside = component<BoundInside<string> & InputProps & HeardKeys>('tavrikUiInput', (props, scope) => {
  const {
    value$,
    onChange,
    type$,
    label$,
    placeholder$,
    icon$,
    clearable$,
    isLoading$,
    isDisabled$,
    attributes$,
    children$,
  } = props
  const field = fieldAround(scope)
  field?.follow({ isEmpty$: scope.ComputedObservableValue(() => !value$.getValue()) })
  /** The next Escape is for the dialog around, even if it comes before the text is gone. */
  let emptying: { by: Event; typed: string } | undefined
  const isEmptied = (event: Event) => emptying?.by !== event && emptying?.typed === value$.getValue()
  const keys = fieldKeys(props, scope, event => !value$.getValue() || isEmptied(event))
  const focusAtStart = autofocused(scope, wishOf(props.autofocus$.getValue(), attributes$.getValue()))

  const set = (text: string) => {
    value$.setValue(text)
    onChange(text)
  }
  const press = (event: TargetedKeyboardEvent<HTMLInputElement>) => {
    const key = keyOf(event)
    if (!key || event.repeat) return
    const input = event.currentTarget
    const { resets, blurs, isHeard, tell } = keys.effectsOf(key)
    const typed = input.value
    const isTaken = keys.takes(event)
    if (isTaken) event.preventDefault()
    // Emptied only when everybody has heard the key: the dialog around would take it for one that the field has no use
    // for.
    if (resets) {
      if (isTaken && key === 'Escape') emptying = { by: event, typed }
      scope.after(0, () => {
        emptying = undefined
        set(typedSince(typed, input.value))
      })
    }
    if (isHeard || blurs) {
      keys.afterKeyUp(() => {
        tell(typed, event)
        if (blurs) input.blur()
      })
    }
  }

  return () => {
    const value = value$.getValue()
    const icon = icon$.getValue()
    return (
      <span class="ui-input" aria-invalid={field?.isInvalid$.getValue()}>
        {icon && <Icon name={icon} />}
        <input
          type={(type$.getValue() ?? 'text') as 'text'}
          dir="auto"
          value={value}
          placeholder={placeholder$.getValue()}
          aria-label={label$.getValue()}
          disabled={isDisabled$.getValue()}
          ref={focusAtStart}
          autofocus={wantsFocus(props.autofocus$.getValue())}
          {...attributesFrom(field)}
          {...attributes$.getValue()}
          onInput={event => set(event.currentTarget.value)}
          onChange={event => props.onCommit(event.currentTarget.value)}
          onKeyDown={press}
          onFocusIn={event => {
            keys.hold()
            props.onFocus(event.currentTarget.value)
          }}
          onFocusOut={event => {
            keys.letGo()
            props.onBlur(event.currentTarget.value)
          }}
        />
        {isLoading$.getValue() && <Spinner />}
        {clearable$.getValue() && value && !tavrikIsOnMobile && (
          <button
            type="button"
            class="ui-input__clear"
            tabIndex={-1}
            aria-label={text('UI.INPUT.CLEAR')}
            onClick={event => {
              // The button goes, and the next word is typed into the field.
              event.currentTarget.parentElement?.querySelector('input')?.focus()
              set('')
            }}
          >
            <Icon name="x" />
          </button>
        )}
        {children$.getValue()}
      </span>
    )
  }
})

/** One line of text. In a form it stands in a `Field`, or comes with one as `TextField`. */
export const Input = (props: Bound<string> & InputProps) => (
  <InputInside {...(props as BoundInside<string>)} {...heard(props)} />
)

interface SearchFieldProps extends Pick<InputProps, 'placeholder' | 'isLoading' | 'autofocus'> {}

const searches: InputProps['attributes'] = {
  role: 'searchbox',
  enterKeyHint: 'search',
  autocomplete: 'off',
  spellcheck: false,
}

/** Escape empties it. Where it is empty already, Escape goes on to the dialog around. */
export const SearchField = component<BoundInside<string> & SearchFieldProps>(
  'tavrikUiSearch',
  ({ value$, onChange, placeholder$, isLoading$, autofocus$ }) =>
    () => {
      const placeholder = placeholder$.getValue() ?? text('GLOBAL_SEARCH.SEARCH')
      return (
        <Input
          value$={value$}
          onChange={onChange}
          icon="search"
          label={placeholder}
          placeholder={placeholder}
          clearable
          resetOnEsc
          isLoading={isLoading$.getValue()}
          autofocus={autofocus$.getValue()}
          attributes={searches}
        />
      )
    },
) as BoundControl<string, SearchFieldProps>
