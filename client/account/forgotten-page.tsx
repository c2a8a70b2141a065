import { component, peek, text } from '#client/core'
import { Form, SubmitButton, TextField } from '#client/ui'
import { AccountSheet, Problem, Way } from './account-sheet'
import { makePasswordReset } from './password-reset'
import { emailError } from './say-error'

/** Whether there is an account of that address our own server tells nobody. */
export const ForgottenPage = component<{ given: { email?: string } }>('tavrikForgottenPage', ({ given$ }, scope) => {
  const { email$, isSent$, sayProblem, send } = makePasswordReset(scope, peek(given$).email)

  return () => {
    const email = email$.getValue().trim()
    const back = (
      <p>
        <Way to={{ name: 'login', params: { email: email || undefined } }}>{text('ACCOUNT.BACK')}</Way>
      </p>
    )
    return isSent$.getValue() ? (
      <AccountSheet
        title={text('REGISTER.VERIFICATION_INFO.HEADING')}
        lead={text('PASSWORD_RESET_INIT.SUCCESS.INFO', { email })}
      >
        {back}
      </AccountSheet>
    ) : (
      <AccountSheet title={text('ACCOUNT.NEW_PASSWORD.TITLE')} lead={text('ACCOUNT.NEW_PASSWORD.FORGOTTEN')}>
        <Form onSubmit={send}>
          <TextField
            label={text('ACCOUNT.EMAIL')}
            type="email"
            value$={email$}
            error={emailError(email)}
            attributes={{ autocomplete: 'email' }}
            isRequired
            autofocus
          />
          <Problem>{sayProblem()}</Problem>
          <SubmitButton>{text('ACCOUNT.NEW_PASSWORD.SEND')}</SubmitButton>
        </Form>
        {back}
      </AccountSheet>
    )
  }
})
