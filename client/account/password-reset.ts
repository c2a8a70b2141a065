import { ObservableValue, peek, type Scope } from '#client/core'
import { makeAttempts } from './say-error'

/** Asks for the link by which a password is chosen anew. Its address begins with the user's own. */
export function makePasswordReset(scope: Scope, email = '') {
  const [store, { currentUser }] = [scope.service('TavrikStore'), scope.service('AuthenticationService')]
  const email$ = ObservableValue(currentUser?.emails?.find(({ isPrimary }) => isPrimary)?.email ?? email)
  const isSent$ = ObservableValue(false)
  const { attempt, sayProblem } = makeAttempts({ NOT_FOUND: 'PASSWORD_RESET_INIT.FORM.UNKNOWN_EMAIL' })
  return {
    email$,
    isSent$: isSent$.readOnly(),
    sayProblem,
    send: () =>
      attempt(async () => {
        await store.beginPasswordReset({ email: peek(email$).trim() })
        isSent$.setValue(true)
      }),
  }
}
