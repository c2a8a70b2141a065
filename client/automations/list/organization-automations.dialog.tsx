import { ignoreCancel, peek, text } from '#client/core'
import { Button, defineDialog } from '#client/ui'
import { besideOf, type InPane, inPanes } from '../panes/panes'
import { AutomationsPage } from './list-page'

/** All that happens by itself in an organization, and what it has done. */
const OrganizationAutomations = defineDialog<{ organizationId: number } & InPane>(
  'OrganizationAutomationsDialog',
  { size: 'medium', isForm: false },
  ({ organizationId$, beside$ }, scope, $dialog) => {
    const store = scope.service('TavrikStore')
    const dialogs = scope.service('TavrikUiDialogService')
    const { hasPermissionsInResource } = scope.service('UserAccessService')
    const beside = besideOf(scope, $dialog, peek(beside$))
    const organizationId = peek(organizationId$)
    const showHistory = () =>
      void beside
        .open(next =>
          dialogs.createDialog('AutomationActivitiesDialog', {
            loadActivities: page => store.automations().loadActivities({ organizationId, ...page }),
            beside: next,
          }),
        )
        .catch(ignoreCancel)
    return () => (
      <AutomationsPage
        organizationId={organizationId}
        isWanted={automation => automation.organizationId === organizationId}
        beside={beside}
        canCreate={hasPermissionsInResource({ organizationId, permissions: ['updateOrganizationAutomations'] })}
        propose={async () => undefined}
      >
        <footer class="tavrik-automation__foot">
          <Button kind="quiet" icon="history" onPress={showHistory}>
            {text('AUTOMATIONS.HISTORY')}
          </Button>
        </footer>
      </AutomationsPage>
    )
  },
)
export const OrganizationAutomationsDialog = inPanes('OrganizationAutomationsDialog', OrganizationAutomations)

declare module '#client/ui' {
  interface Dialogs {
    OrganizationAutomationsDialog: typeof OrganizationAutomationsDialog
  }
}
