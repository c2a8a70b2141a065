/** The pages that Microsoft Teams shows. Each is a dialog that fills the screen. */
import './msteams.css'
import { component, type Scope } from '#client/core'
import { type Dialog, InlineDialog } from '#client/ui'

const page = (name: string, open: (scope: Scope) => Dialog<unknown> | Promise<Dialog<unknown>>) =>
  component(name, (_, scope) => () => (
    <main class="tavrik-msteams">
      <InlineDialog dialog={() => open(scope)} />
    </main>
  ))

export const AuthenticatePage = page('tavrikMSTeamsAuthenticatePage', scope =>
  scope.service('TavrikUiDialogService').createDialog('MSTeamsAuthenticateDialog'),
)
export const BotLogoutPage = page('tavrikMSTeamsBotLogoutPage', scope =>
  scope.service('TavrikUiDialogService').createDialog('MSTeamsBotLogoutDialog'),
)
/** An app may have its own. */
export const TabConfigPage = page('tavrikMSTeamsTabConfigPage', scope => {
  const makeDialog = scope.service('appConfig').getInContext('MSTeamsTabConfigDialog')
  return makeDialog?.() ?? scope.service('TavrikUiDialogService').createDialog('MSTeamsTabConfigDialog')
})
export const ConnectorConfigPage = page('tavrikMSTeamsConnectorConfigPage', scope =>
  scope.service('TavrikUiDialogService').createDialog('MSTeamsConnectorConfigDialog'),
)
