/**
 * `tavrikForm`: knows what is wrong in a form, and when to say so.
 *
 * Its controls register their error messages at once, but nobody is told of a missing value before they had a chance to
 * fill it: errors show once somebody tries to save. Then the first faulty field gets the focus.
 * Saving itself, and what becomes of the text when it fails, is the caller's or the `Form`'s business.
 */
import './field.css'
import type { ComponentChildren, TargetedKeyboardEvent } from 'preact'
import {
  component,
  defineContext,
  type Observable,
  ObservableValue,
  peek,
  type Scope,
  type Stop,
  text,
  uniqueName,
} from '#client/core'
import { Button } from '../button/button'
import { keyOf } from '../input/typing'
import { Notice } from '../load/notice'

type Message = string | null | undefined

export interface FormController {
  readonly showErrors$: ObservableValue<boolean>
  readonly isValid$: Observable<boolean>
  readonly isBusy$: Observable<boolean>
  /** A form is valid while no message is set. Returns how to take it back. */
  registerErrorMessage(id: string, message$: Observable<Message>): Stop
  /** Whether it can be saved. If not, the errors appear and the first faulty field comes into view. */
  check(): boolean
}

export const FormContext = defineContext<FormController & Inside>('tavrikForm')

interface Inside {
  element: HTMLElement | null
  isBusy$: ObservableValue<boolean>
}

/**
 * For a dialog or page that saves by itself: it hands the form to `<Form of={form}>` and asks `form.check()` before it
 * saves.
 */
export function makeForm(scope: Scope): FormController {
  const messages$ = ObservableValue<ReadonlyMap<string, Observable<Message>>>(new Map())
  const showErrors$ = ObservableValue(false)
  const isValid$ = scope.ComputedObservableValue(() =>
    [...messages$.getValue().values()].every(message$ => !message$.getValue()),
  )
  const form: FormController & Inside = {
    element: null,
    showErrors$,
    isValid$,
    isBusy$: ObservableValue(false),
    registerErrorMessage(id, message$) {
      messages$.setValue(new Map(peek(messages$)).set(id, message$))
      return () => messages$.setValue(new Map([...peek(messages$)].filter(([other]) => other !== id)))
    },
    check() {
      const isValid = peek(isValid$)
      showErrors$.setValue(!isValid)
      if (isValid) return true
      const faulty = [...peek(messages$)].filter(([, message$]) => peek(message$)).map(([id]) => `#${CSS.escape(id)}`)
      // The next letter is meant for it, and can come at once.
      form.element?.querySelector<HTMLElement>(faulty.join())?.focus({ preventScroll: true })
      // The messages are on the page after the next drawing.
      scope.after(0, () => showFirstError(form.element))
      return false
    },
  }
  return form
}

function showFirstError(form: HTMLElement | null): void {
  const first = form?.querySelector<HTMLElement>('[aria-invalid=true], .tavrik-form-error-message')
  if (!first) return
  const field = first.matches('input, textarea, select, button')
    ? first
    : first.querySelector<HTMLElement>('input, textarea, select, button')
  field?.focus({ preventScroll: true })
  first.scrollIntoView({ block: 'center', behavior: 'smooth' })
}

interface FormProps {
  /** Without one it makes its own. */
  of?: FormController
  /** Runs when everything is filled rightly. What it rejects with is shown, and everything typed stays. */
  onSubmit?: () => unknown
  children: ComponentChildren
}

/**
 * Enter in any of its lines saves, as does a `SubmitButton`. Inside a dialog that saves, it leaves Enter to the dialog.
 */
export const Form = ({ onSubmit, ...props }: FormProps) => (
  <FormInside {...props} onSubmit={onSubmit} isSaving={Boolean(onSubmit)} />
)

const FormInside = component<FormProps & { isSaving: boolean }>(
  'tavrikForm',
  ({ of$, onSubmit, isSaving$, children$ }, scope) => {
    const form = (of$.getValue() ?? makeForm(scope)) as FormController & Inside
    const hasFailed$ = ObservableValue(false)
    scope.offer(FormContext, form)

    const submit = async () => {
      if (peek(form.isBusy$) || !form.check()) return
      form.isBusy$.setValue(true)
      hasFailed$.setValue(false)
      try {
        await onSubmit()
      } catch (error) {
        console.error('A form was not saved', error)
        hasFailed$.setValue(true)
      } finally {
        form.isBusy$.setValue(false)
      }
    }
    const press = (event: TargetedKeyboardEvent<HTMLFormElement>) => {
      const isLine = event.target instanceof HTMLInputElement && !['button', 'submit'].includes(event.target.type)
      if (!isSaving$.getValue() || !isLine || event.defaultPrevented || keyOf(event) !== 'Enter') return
      event.preventDefault()
      submit()
    }
    const know = (element: HTMLElement | null) => {
      form.element = element
    }

    return () => (
      <form
        class="ui-form"
        noValidate
        ref={know}
        onKeyDown={press}
        onSubmit={event => {
          event.preventDefault()
          if (isSaving$.getValue()) submit()
        }}
      >
        {children$.getValue()}
        {hasFailed$.getValue() && (
          <Notice kind="error" isAnswer>
            {text('UI.FORM.NOT_SAVED')}
          </Notice>
        )}
      </form>
    )
  },
)

/** The one that saves the form around it. While that is under way it turns, and takes no second press. */
export const SubmitButton = component<{ children: ComponentChildren }>(
  'tavrikUiSubmitButton',
  ({ children$ }, scope) => {
    const form = scope.find(FormContext)
    return () => (
      <Button type="submit" kind="primary" size="l" isBusy={form?.isBusy$.getValue()}>
        {children$.getValue()}
      </Button>
    )
  },
)

interface FormErrorMessageProps {
  message$: Observable<Message>
  /** Instead of the message itself: a row or notice that says it. */
  children?: ComponentChildren
}

/**
 * An error that belongs to no single field. Shown when the form shows its errors, and it keeps the form from being
 * saved.
 */
export const FormErrorMessage = component<FormErrorMessageProps>(
  'tavrikFormErrorMessage',
  ({ message$, children$ }, scope) => {
    const form = scope.find(FormContext)
    if (!form) throw new Error('A FormErrorMessage stands inside a Form')
    scope.own(form.registerErrorMessage(uniqueName('tavrik-form-error'), message$))
    return () => {
      const message = message$.getValue()
      if (!form.showErrors$.getValue() || !message) return null
      return (
        <div class="tavrik-form-error-message ui-field__error" role="alert">
          {children$.getValue() ?? message}
        </div>
      )
    }
  },
)
