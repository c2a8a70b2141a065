import { AccountSheet, CurrentUserStatusHeader, Problem } from '#client/account'
import { text } from '#client/core'
import { Button, defineDialog } from '#client/ui'
import { makeAttempt } from './attempt'

/** In a tab, where no sign-in page may open: Teams opens a window for it. */
export const MSTeamsAuthenticateDialog = defineDialog(
  'MSTeamsAuthenticateDialog',
  { showHeader: false, isForm: false, dialogClassNames: ['overflow-hidden'] },
  (_, scope) => {
    const authentication = scope.service('AuthenticationService')
    const teams = scope.service('MSTeamsService')
    const urls = scope.service('TavrikUrlService')
    const { getCurrentAppDescription } = scope.service('SharedAppLogic')
    const { attempt, problem$ } = makeAttempt('Login failed.')

    /** What the tab shows. An address of somebody else's leads nowhere. */
    async function openContent(): Promise<void> {
      const { contentUrl } = (await teams.getSettings().catch(() => undefined)) ?? {}
      if (contentUrl?.startsWith(urls.getAbsolutePath('/msteams/'))) location.assign(contentUrl)
    }
    async function goBack(): Promise<void> {
      if (authentication.isGuest()) return
      const { getLastState, getLastStateParams } = scope.service('TavrikHistoryService')
      const last = getLastState()
      const name = typeof last === 'string' ? last : last?.name
      if (!name || name === 'msteams.authenticate') await openContent()
      else await scope.service('TavrikRouter').stateService.go(name, getLastStateParams(), { inherit: false })
    }
    const signIn = () =>
      attempt(async () => {
        await teams.authenticateUser()
        if (authentication.isGuest()) throw new Error('Authentication failed')
        await goBack()
      })

    return () => (
      <AccountSheet title={text('INTEGRATIONS.MSTEAMS.AUTHENTICATE.TITLE')} lead={getCurrentAppDescription()}>
        <Problem>{problem$.getValue()}</Problem>
        {authentication.isRegistered() ? (
          <>
            <CurrentUserStatusHeader />
            <Button kind="primary" size="l" isWide onPress={() => attempt(goBack)}>
              {text('BUTTONS.CONTINUE')}
            </Button>
          </>
        ) : (
          <Button kind="primary" size="l" isWide onPress={signIn}>
            {text('ACCOUNT.LOGIN.TITLE')}
          </Button>
        )}
      </AccountSheet>
    )
  },
)

declare module '#client/ui' {
  interface Dialogs {
    MSTeamsAuthenticateDialog: typeof MSTeamsAuthenticateDialog
  }
}
