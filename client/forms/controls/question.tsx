/** The frame of a question: its title with its number, what helps to answer it, and what is wrong with the answer. */
import type { ComponentChildren } from 'preact'
import {
  component,
  Html,
  type Observable,
  ObservableValue,
  peek,
  replaceUrlsWithLinks,
  text,
  uniqueName,
} from '#client/core'
import { type ControlState, FieldContext, FormContext, Icon } from '#client/ui'
import { type FormControl, isShownInForm } from '#shared/forms/controls'
import { NumberingContext } from '../run/form-run'

interface QuestionProps {
  control$: Observable<FormControl>
  /** What keeps the page from going on; shown once somebody has tried to. */
  error$?: Observable<string | null | undefined>
  /** Stands there while nobody has written a description. */
  help?: string
  /** Behind the answer. */
  hint?: string
  children?: ComponentChildren
}

const hasLink = /https?:|www\.|@/

export const Question = component<QuestionProps>(
  'tavrikFormQuestion',
  ({ control$, error$, help$, hint$, children$ }, scope) => {
    const id = uniqueName('tavrik-question')
    const form = scope.find(FormContext)
    const numbers$ = scope.find(NumberingContext)
    const state$ = ObservableValue<ControlState>({})
    // What can't be read is no answer yet, but "missing" would puzzle whoever has just typed it.
    const message$ = scope.ComputedObservableValue(
      () => state$.getValue().problem$?.getValue() || error$.getValue() || undefined,
    )
    const isHidden = () => !isShownInForm(control$.getValue())
    // Nobody can answer what is not shown.
    if (form)
      scope.own(
        form.registerErrorMessage(
          id,
          scope.ComputedObservableValue(() => (isHidden() ? undefined : message$.getValue())),
        ),
      )
    const shown$ = scope.ComputedObservableValue(() => (form?.showErrors$.getValue() ? message$.getValue() : undefined))
    scope.offer(FieldContext, {
      id,
      noteId: `${id}-note`,
      isInvalid$: scope.ComputedObservableValue(() => Boolean(shown$.getValue())),
      isRequired$: scope.ComputedObservableValue(() => Boolean(control$.getValue().required)),
      follow: state => state$.setValue({ ...peek(state$), ...state }),
    })

    return () => {
      const { key, title, required, description: written } = control$.getValue()
      const description = written || help$.getValue()
      const name = `${numbers$?.getValue()[key] ?? ''}${title ?? ''}`
      const message = shown$.getValue()
      return (
        // biome-ignore lint/a11y/useSemanticElements: a fieldset can't be laid out as a grid everywhere
        <div class="tavrik-question" role="group" aria-labelledby={name ? `${id}-title` : undefined}>
          {(name || isHidden()) && (
            <div class="tavrik-question__title" id={`${id}-title`} dir="auto">
              {isHidden() && <Icon name="eye-off" />}
              {name}
              {name && required && ' *'}
            </div>
          )}
          {description &&
            (hasLink.test(description) ? (
              <Html class="tavrik-question__help" html={replaceUrlsWithLinks(description)} />
            ) : (
              <p class="tavrik-question__help" dir="auto">
                {description}
              </p>
            ))}
          {children$.getValue()}
          {message ? (
            <p class="tavrik-question__error tavrik-form-error-message" id={`${id}-note`} role="alert">
              <Icon name="alert-circle" />
              {message}
            </p>
          ) : (
            hint$.getValue() && (
              <p class="tavrik-question__help" id={`${id}-note`}>
                {hint$.getValue()}
              </p>
            )
          )}
        </div>
      )
    }
  },
)

/** For most questions: something has to be there. */
export const missing = (control$: Observable<FormControl>, isAnswered: boolean): string | undefined =>
  control$.getValue().required && !isAnswered ? text('FORM.ANSWER_MISSING') : undefined
