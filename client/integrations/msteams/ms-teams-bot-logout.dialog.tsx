import { AccountSheet, CurrentUserStatusHeader, Problem } from '#client/account'
import { text } from '#client/core'
import { Button, defineDialog } from '#client/ui'
import { makeAttempt } from './attempt'

/** Ends what somebody has allowed the bot in Teams to do for them. */
export const MSTeamsBotLogoutDialog = defineDialog(
  'MSTeamsBotLogoutDialog',
  { showHeader: false, isForm: false },
  (_, scope) => {
    const { isAuthenticated$, isRegistered } = scope.service('AuthenticationService')
    const teams = scope.service('MSTeamsService')
    const { attempt, problem$ } = makeAttempt('Logout failed.')
    const isSignedIn = () => isAuthenticated$.getValue() && isRegistered()
    const signOut = () =>
      attempt(async () => {
        await teams.logoutBotUser()
        if (isSignedIn()) throw new Error('Logout failed.')
      })

    return () => (
      <AccountSheet
        title={text(isSignedIn() ? 'INTEGRATIONS.MSTEAMS.BOT_LOGOUT.TITLE' : 'INTEGRATIONS.MSTEAMS.BOT_LOGOUT.DONE')}
        lead={isSignedIn() ? undefined : text('INTEGRATIONS.MSTEAMS.BOT_LOGOUT.CLOSE')}
      >
        <Problem>{problem$.getValue()}</Problem>
        {isSignedIn() && (
          <>
            <CurrentUserStatusHeader />
            <Button kind="primary" size="l" isWide onPress={signOut}>
              {text('INTEGRATIONS.MSTEAMS.BOT_LOGOUT.SIGN_OUT')}
            </Button>
          </>
        )}
      </AccountSheet>
    )
  },
)

declare module '#client/ui' {
  interface Dialogs {
    MSTeamsBotLogoutDialog: typeof MSTeamsBotLogoutDialog
  }
}
