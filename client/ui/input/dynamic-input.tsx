import './input.css'
import type { TargetedKeyboardEvent } from 'preact'
import { component, directive, tavrikIsOnMobile } from '#client/core'
import type { Bound, BoundInside } from '../controls/bound'
import { attributesFrom, fieldAround } from '../field/field-around'
import { classes } from '../styles/classes'
import { type Autofocus, autofocused, wantsFocus } from './autofocus'
import { growsWithText } from './grows-with-text'
import { fieldKeys, type HeardKeys, heard, type KeyProps, keyOf, typedSince } from './typing'

export interface DynamicInputProps extends Omit<KeyProps, 'resetOnEsc' | 'blurOnEnter' | 'blurOnEsc'> {
  /** Names it where no field or row around it does. */
  label?: string
  placeholder?: string
  /** Without a box of its own, where the place around it is the box. */
  isPlain?: boolean
  /** Takes the place of `onEnter` where there is a keyboard; on phones Enter then breaks the line. */
  onEnterDesktop?: KeyProps['onEnter']
  /** False: white space around the text counts. */
  trim?: boolean
  /** Keeps the text for its user in this browser tab, also when the page is loaded anew. Emptying it is the caller's business. */
  storageKey?: string
  onFocus?: (text: string) => void
  /** Also when the field goes while somebody types in it. */
  onBlur?: (text: string) => void
  autofocus?: Autofocus
}

const DynamicInputInside = component<BoundInside<string> & DynamicInputProps & HeardKeys>(
  'tavrikUiDynamicInput',
  (props, scope) => {
    const { value$, onChange, label$, placeholder$, isPlain$, trim$, storageKey$, resetOnEnter$, autofocus$ } = props
    const field = fieldAround(scope)
    field?.follow({ isEmpty$: scope.ComputedObservableValue(() => !value$.getValue()) })
    const keys = fieldKeys(props as never, scope, () => !value$.getValue())
    const read = ({ value }: HTMLTextAreaElement) => (trim$.getValue() === false ? value : value.trim())

    const storageKey = storageKey$.getValue()
    if (storageKey) {
      const drafts = scope.service('DraftStorageService').open()
      const kept = drafts.getItem(storageKey)
      if (kept) value$.setValue(kept)
      scope.own(value$.onChange(text => drafts.setItem(storageKey, text)))
    }

    // Written only when it says something else: a blank at the end, which the trimmed text lacks, stays under the
    // hands.
    const follow = directive<HTMLTextAreaElement>(element =>
      value$.stream(text => {
        if (text !== read(element)) element.value = text ?? ''
      }),
    )
    const tellBlur = directive<HTMLTextAreaElement>(element => () => {
      if (document.activeElement === element) props.onBlur(value$.getValue())
    })
    const focusAtStart = autofocused(scope, autofocus$.getValue())
    const appear = directive<HTMLTextAreaElement>(growsWithText, follow, tellBlur, focusAtStart)

    const press = (event: TargetedKeyboardEvent<HTMLTextAreaElement>) => {
      const key = keyOf(event)
      const element = event.currentTarget
      const typed = element.value
      if (!key || !keys.isHeldFor(event)) return
      if (key === 'Escape') return props.onEsc(value$.getValue(), event)
      const breaksLine = event.shiftKey && !tavrikIsOnMobile
      if (breaksLine) return
      const resets = resetOnEnter$.getValue()
      if (resets) event.preventDefault()
      props.onEnter(value$.getValue(), event)
      if (resets) scope.after(0, () => value$.setValue(typedSince(typed, element.value)))
    }

    return () => (
      <textarea
        class={classes('tavrik-ui-dynamic-input', !isPlain$.getValue() && 'ui-input')}
        rows={1}
        dir="auto"
        aria-label={label$.getValue()}
        placeholder={placeholder$.getValue()}
        autofocus={wantsFocus(autofocus$.getValue())}
        ref={appear}
        {...attributesFrom(field)}
        onInput={event => {
          value$.setValue(read(event.currentTarget))
          onChange(value$.getValue())
        }}
        onKeyDown={press}
        onFocusIn={() => {
          keys.hold()
          props.onFocus(value$.getValue())
        }}
        onFocusOut={() => {
          keys.letGo()
          props.onBlur(value$.getValue())
        }}
      />
    )
  },
)

/** Text of any length, in a field that grows with it. Only plain text gets in, whatever is pasted. */
export function DynamicInput({ onEnterDesktop, ...props }: Bound<string> & DynamicInputProps) {
  const given = onEnterDesktop && !tavrikIsOnMobile ? { ...props, onEnter: onEnterDesktop } : props
  return <DynamicInputInside {...(given as BoundInside<string>)} {...heard(given)} />
}
