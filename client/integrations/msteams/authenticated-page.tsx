import { AccountSheet, Problem } from '#client/account'
import { component, text } from '#client/core'
import { makeAttempt } from './attempt'

/** The end of a sign-in for Teams. It closes the window as soon as it has heard of it. */
export const AuthenticatedPage = component('tavrikMSTeamsAuthenticated', (_, scope) => {
  const { attempt, problem$ } = makeAttempt('Login failed.')
  void attempt(() => scope.service('MSTeamsService').notifyAuthentication())
  return () => (
    <AccountSheet
      title={text('INTEGRATIONS.MSTEAMS.AUTHENTICATED.TITLE')}
      lead={text('INTEGRATIONS.MSTEAMS.BOT_LOGOUT.CLOSE')}
    >
      <Problem>{problem$.getValue()}</Problem>
    </AccountSheet>
  )
})
