import { component, ObservableValue, peek, text } from '#client/core'
import { Field, Form, PasswordInput, SubmitButton } from '#client/ui'
import { AccountSheet, Problem, Way } from './account-sheet'
import { makeAttempts, passwordError } from './say-error'

/** Behind the link in the mail for somebody whose account an organization has made: all that is missing is a password. */
export const OrganizationInvitePage = component<{ given: { hash: string; userShortId?: string } }>(
  'tavrikOrganizationInvitePage',
  ({ given$ }, scope) => {
    const http = scope.service('HttpService')
    const password$ = ObservableValue('')
    const repeated$ = ObservableValue('')
    const { attempt, failure$, sayProblem } = makeAttempts()

    const save = () =>
      attempt(async () => {
        const { hash, userShortId } = peek(given$)
        const { email } = await http.ask('POST auth/organization-invite', {
          hash,
          userShortId,
          password: peek(password$),
        })
        await scope
          .service('TavrikUrlService')
          .goToState({ name: 'login', params: { email }, options: { inherit: false, location: 'replace' } })
      })

    return () => {
      const password = password$.getValue()
      const differs = repeated$.getValue() !== password
      const isSpent = ['HASH_INVALID', 'TIMESTAMP_INVALID', 'NOT_ELIGIBLE'].includes(failure$.getValue()?.key ?? '')
      return (
        <AccountSheet title={text('ORGANIZATION_INVITE')} lead={text('ORGANIZATION_INVITE.TEXT')}>
          <Form onSubmit={save}>
            <Field
              label={text('ACCOUNT.PASSWORD')}
              hint={text('ACCOUNT.PASSWORD_HINT')}
              error={passwordError(password)}
              isRequired
            >
              <PasswordInput value$={password$} isNew autofocus />
            </Field>
            <Field
              label={text('ACCOUNT.NEW_PASSWORD.REPEAT')}
              error={differs ? text('ERROR_MESSAGES.ENTERED_PASSWORDS_DO_NOT_MATCH') : undefined}
            >
              <PasswordInput value$={repeated$} isNew />
            </Field>
            <Problem>{sayProblem()}</Problem>
            <SubmitButton>{text('ACCOUNT.NEW_PASSWORD.SAVE')}</SubmitButton>
          </Form>
          {isSpent && (
            <p>
              <Way to={{ name: 'login' }}>{text('ACCOUNT.LOGIN.TITLE')}</Way>
            </p>
          )}
        </AccountSheet>
      )
    }
  },
)
