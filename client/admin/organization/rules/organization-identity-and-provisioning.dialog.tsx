import { peek, text } from '#client/core'
import { DialogContent, DialogToggle, defineDialog, ListRow, ListSection, SwitchRow } from '#client/ui'
import { followOrganization } from '../administer'

/** How the accounts of members come to be. */
export const OrganizationIdentityAndProvisioningDialog = defineDialog<{ organizationId: number }>(
  'OrganizationIdentityAndProvisioningDialog',
  { isForm: false, title: () => text('ORGANIZATION_TABS.IDENTITY') },
  ({ organizationId$ }, scope, $dialog) => {
    const organizationId = peek(organizationId$)
    const organization$ = followOrganization(scope, organizationId)
    const { updatePermissions } = scope.service('TavrikOrganizationService')
    const dialogs = scope.service('TavrikUiDialogService')
    const beside = { containerKey: $dialog.containerKey }
    return () => {
      const { allowManualProvisioning } = organization$.getValue()
      const isManual = allowManualProvisioning !== false
      return (
        <DialogContent>
          <ListSection header={text('ADMINISTRATION.ACCOUNTS')}>
            <SwitchRow
              title={text('ADMINISTRATION.MANUAL')}
              subTitle={text('ADMINISTRATION.MANUAL_HINT')}
              value={isManual}
              onChange={isAllowed =>
                updatePermissions({ organizationId, permissions: { allowManualProvisioning: isAllowed } })
              }
            />
            {isManual && (
              <DialogToggle
                opens={() => dialogs.createDialog('CreateOrganizationUserDialog', { organization$ }, beside)}
              >
                <ListRow tag="button" icon="user-plus" title={text('CREATE_USER')} opens="page" />
              </DialogToggle>
            )}
            {isManual && (
              <DialogToggle
                opens={() => dialogs.createDialog('ImportOrganizationUsersDialog', { organization$ }, beside)}
              >
                <ListRow tag="button" icon="file-type-csv" title={text('IMPORT_USERS')} opens="page" />
              </DialogToggle>
            )}
          </ListSection>
        </DialogContent>
      )
    }
  },
)

declare module '#client/ui' {
  interface Dialogs {
    OrganizationIdentityAndProvisioningDialog: typeof OrganizationIdentityAndProvisioningDialog
  }
}
