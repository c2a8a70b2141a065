import './field.css'
import type { ComponentChildren } from 'preact'
import { component, type Live, ObservableValue, peek, type Scope, text, uniqueName } from '#client/core'
import { type ControlState, type FieldAround, FieldContext } from './field-around'
import { FormContext } from './form'

export interface FieldProps {
  label: string
  /** What is good to know before typing. */
  hint?: string
  /** What is wrong with the value as it stands, where only the caller can tell. */
  error?: string | null
  isRequired?: boolean
  /** Inside a form the form decides; elsewhere errors show at once. */
  showErrors?: boolean
}

/** The errors of one control: the first that applies, and whether it is time to show it. */
export function fieldState({ label$, error$, isRequired$, showErrors$ }: Live<Omit<FieldProps, 'hint'>>, scope: Scope) {
  const form = scope.find(FormContext)
  const id = uniqueName('tavrik-ui-field')
  const control$ = ObservableValue<ControlState>({})

  const errorMessage$ = scope.ComputedObservableValue(() => {
    const { isEmpty$, problem$ } = control$.getValue()
    if (isRequired$.getValue() && isEmpty$?.getValue()) return text('UI.FIELD.MISSING', { field: label$.getValue() })
    return error$.getValue() || problem$?.getValue()
  })
  const activeErrorMessage$ = scope.ComputedObservableValue(() =>
    (showErrors$.getValue() ?? form?.showErrors$.getValue() ?? true) ? errorMessage$.getValue() : undefined,
  )
  if (form) scope.own(form.registerErrorMessage(id, errorMessage$))
  const around: FieldAround = {
    id,
    noteId: `${id}-note`,
    isInvalid$: scope.ComputedObservableValue(() => Boolean(activeErrorMessage$.getValue())),
    isRequired$: scope.ComputedObservableValue(() => Boolean(isRequired$.getValue())),
    follow: control => control$.setValue({ ...peek(control$), ...control }),
  }
  scope.offer(FieldContext, around)
  const isEmpty$ = scope.ComputedObservableValue(() => Boolean(control$.getValue().isEmpty$?.getValue()))
  return { ...around, isEmpty$, activeErrorMessage$ }
}

interface FieldInside {
  /** For a field whose surroundings name it: only screen readers hear the label. */
  isLabelHidden?: boolean
  children: ComponentChildren
}

/**
 * A control with its name above, and below it what is wrong or good to know. Any control that asks `fieldAround` fits
 * in.
 */
export const Field = component<FieldProps & FieldInside>('tavrikUiField', (props, scope) => {
  const { id, noteId, activeErrorMessage$ } = fieldState(props, scope)
  return () => {
    const error = activeErrorMessage$.getValue()
    const hint = props.hint$.getValue()
    return (
      <div class="ui-field">
        <label class={props.isLabelHidden$.getValue() ? 'ui-hidden-text' : 'ui-field__label'} for={id}>
          {props.label$.getValue()}
        </label>
        {props.children$.getValue()}
        {(error || hint) && (
          <span id={noteId} class={error ? 'ui-field__error' : 'ui-field__hint'} role={error ? 'alert' : undefined}>
            {error || hint}
          </span>
        )}
      </div>
    )
  }
})
