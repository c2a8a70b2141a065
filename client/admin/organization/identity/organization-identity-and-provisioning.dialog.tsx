import { joinNames, keepTrying, type Observable, ObservableValue, peek, text } from '#client/core'
import { findLazyService } from '#client/shell'
import {
  DialogContent,
  DialogToggle,
  defineDialog,
  findDialog,
  isConfirmed,
  ListRow,
  ListSection,
  SwitchRow,
} from '#client/ui'
import type { Organization } from '#contract/organizations'
import { followOrganization } from '../administer'
import type { ThirdPartyProvider } from './identity-service'

/** How members sign in, and how their accounts come to be. */
export const OrganizationIdentityAndProvisioningDialog = defineDialog<{ organizationId: number }>(
  'OrganizationIdentityAndProvisioningDialog',
  { isForm: false, title: () => text('ORGANIZATION_TABS.IDENTITY') },
  ({ organizationId$ }, scope, $dialog) => {
    const organizationId = peek(organizationId$)
    const organization$ = followOrganization(scope, organizationId)
    const organizations = scope.service('TavrikOrganizationService')
    const dialogs = scope.service('TavrikUiDialogService')
    const beside = { containerKey: $dialog.containerKey }
    const providers$ = followProviders()
    const restrictAddresses = findDialog(scope, 'OrganizationIpRestrictionsDialog')

    function followProviders(): Observable<readonly ThirdPartyProvider[]> {
      const found$ = ObservableValue<readonly ThirdPartyProvider[]>([])
      const open = findLazyService(scope, 'OrganizationIdentityAndProvisioningService')
      if (open) keepTrying(scope, async () => found$.setValue((await open()).getThirdPartyProviders()))()
      return found$
    }

    async function allowPasswords(canUsersLoginWithPassword: boolean): Promise<unknown> {
      const hasOtherWay =
        peek(organization$).samlIsEnabled ||
        peek(providers$).some(({ permissionKey }) => peek(organization$)[permissionKey])
      if (!canUsersLoginWithPassword && !hasOtherWay) {
        const question = scope.service('TavrikConfirmService').confirm({
          title: text('IDENTITY.NO_WAY_IN'),
          text: text('IDENTITY.NO_WAY_IN_TEXT'),
          okButtonText: text('IDENTITY.NO_PASSWORDS'),
        })
        if (!(await isConfirmed(question))) return false
      }
      return organizations.updatePermissions({ organizationId, permissions: { canUsersLoginWithPassword } })
    }

    const say = (isOn: boolean | undefined) => text(isOn ? 'ENABLED' : 'DISABLED')
    const nameAllowed = (organization: Organization) =>
      joinNames(
        providers$
          .getValue()
          .filter(({ permissionKey }) => organization[permissionKey])
          .map(({ displayName }) => displayName),
      ) || text('NO_SELECTION')

    const drawWaysIn = (organization: Organization) => (
      <ListSection header={text('IDENTITY.SIGNING_IN')} footer={text('IDENTITY.SIGNING_IN_HINT')}>
        <SwitchRow
          title={text('IDENTITY.PASSWORD')}
          value={organization.canUsersLoginWithPassword === true}
          onChange={allowPasswords}
        />
        {providers$.getValue().length > 0 && (
          <DialogToggle
            opens={() => dialogs.createDialog('OrganizationThirdPartyAuthenticationDialog', { organization$ }, beside)}
          >
            <ListRow
              tag="button"
              title={text('THIRD_PARTY_AUTH_TITLE')}
              right={nameAllowed(organization)}
              opens="page"
            />
          </DialogToggle>
        )}
        <DialogToggle opens={() => dialogs.createDialog('OrganizationSamlSettingDialog', { organization$ }, beside)}>
          <ListRow tag="button" title={text('SSO_AUTH_TITLE')} right={say(organization.samlIsEnabled)} opens="page" />
        </DialogToggle>
        {restrictAddresses && (
          <DialogToggle opens={() => restrictAddresses({ organization$ }, beside)}>
            <ListRow
              tag="button"
              title={text('IP_RESTRICTIONS_TITLE')}
              right={say(Boolean(organization.settings.ipAddressRestrictions?.length))}
              opens="page"
            />
          </DialogToggle>
        )}
      </ListSection>
    )

    return () => {
      const organization = organization$.getValue()
      const { samlIsEnabled, samlProvisionUsers, scimIsEnabled, allowManualProvisioning } = organization
      const isManual = allowManualProvisioning !== false
      return (
        <DialogContent>
          {drawWaysIn(organization)}
          <ListSection header={text('ADMINISTRATION.ACCOUNTS')}>
            <SwitchRow
              title={text('IDENTITY.SAML_PROVISIONING')}
              subTitle={text(samlIsEnabled ? 'IDENTITY.SAML_PROVISIONING_HINT' : 'IDENTITY.SAML_PROVISIONING_OFF')}
              isDisabled={!samlIsEnabled}
              value={samlIsEnabled === true && samlProvisionUsers === true}
              onChange={isAllowed =>
                organizations.updateSAMLConfig({ organizationId, config: { samlProvisionUsers: isAllowed } })
              }
            />
            <DialogToggle
              opens={() => dialogs.createDialog('OrganizationScimSettingsDialog', { organization$ }, beside)}
            >
              <ListRow
                tag="button"
                title={text(scimIsEnabled ? 'SCIM_PROVISIONING_ENABLED' : 'SCIM_PROVISIONING_DISABLED')}
                opens="page"
              />
            </DialogToggle>
            <SwitchRow
              title={text('ADMINISTRATION.MANUAL')}
              subTitle={text('ADMINISTRATION.MANUAL_HINT')}
              value={isManual}
              onChange={isAllowed =>
                organizations.updatePermissions({ organizationId, permissions: { allowManualProvisioning: isAllowed } })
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
