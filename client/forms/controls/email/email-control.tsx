import { component, ObservableValue, peek, text } from '#client/core'
import { Input } from '#client/ui'
import { answerOf } from '../answer'
import type { ControlProps } from '../control-view'
import { findWrong } from '../problems'
import { Question } from '../question'

const email = { autocomplete: 'email', inputMode: 'email' } as const

export const EmailControl = component<ControlProps>(
  'tavrikFormViewEmailInputControl',
  ({ control$, entry$ }, scope) => {
    const { read, write } = answerOf(control$, entry$)
    const typed$ = ObservableValue(peek(scope.ComputedObservableValue(() => read('text') ?? '')))
    const error$ = scope.ComputedObservableValue(() => findWrong(control$, entry$))
    return () => {
      const { placeholder, title, sendConfirmationEmail } = control$.getValue()
      return (
        <Question
          control$={control$}
          error$={error$}
          hint={sendConfirmationEmail ? text('SEND_CONFIRMATION_EMAIL_EXPLANATION') : undefined}
        >
          <Input
            type="email"
            value={typed$.getValue()}
            onChange={typed => {
              typed$.setValue(typed)
              write({ text: typed.trim(), textType: 'plain' })
            }}
            label={title || text('EMAIL')}
            placeholder={placeholder || text('EMAIL')}
            attributes={email}
          />
        </Question>
      )
    }
  },
)
