import { peek, type TextKey, text } from '#client/core'
import { DialogContent, DialogToggle, defineDialog, isConfirmed, ListRow, ListSection, SwitchRow } from '#client/ui'
import type { OrganizationPermissions, OrganizationSettings } from '#contract/organizations'
import { followOrganization, makeSwitches } from '../administer'

const ownAccount = [
  { key: 'canUsersDeleteThemselves', translateId: 'ORGANIZATION_PERMISSIONS.CAN_USERS_DELETE_THEM_SELF' },
  { key: 'canUsersChangeTheirEmails', translateId: 'ORGANIZATION_PERMISSIONS.CAN_USERS_CHANGE_THEIR_EMAIL' },
  { key: 'canUsersChangeTheirNames', translateId: 'ORGANIZATION_PERMISSIONS.CAN_USERS_CHANGE_THEIR_NAME' },
  { key: 'canUsersChangeTheirUsernames', translateId: 'ORGANIZATION_PERMISSIONS.CAN_USERS_CHANGE_THEIR_USERNAME' },
] as const satisfies readonly { key: keyof OrganizationPermissions; translateId: TextKey }[]
const hiddenActivities = [
  { mode: 'USER', translateId: 'ORGANIZATION_PRIVACY.HIDE_USER_ACTIVITY_MODE' },
  { mode: 'WORKSPACE', translateId: 'ORGANIZATION_PRIVACY.HIDE_WORKSPACE_ACTIVITY_MODE' },
  { mode: 'LIST', translateId: 'ORGANIZATION_PRIVACY.HIDE_LIST_ACTIVITY_MODE' },
  { mode: 'LIST_ENTRY', translateId: 'ORGANIZATION_PRIVACY.HIDE_LIST_ENTRY_ACTIVITY_MODE' },
] as const satisfies readonly { mode: string; translateId: TextKey }[]

/** What members may do to their accounts, and what of the others' doings is shown. Each switch counts at once. */
export const OrganizationPermissionsDialog = defineDialog<{ organizationId: number }>(
  'OrganizationPermissionsDialog',
  { isForm: false, title: () => text('ORGANIZATION_TABS.PERMISSIONS') },
  ({ organizationId$ }, scope, $dialog) => {
    const organizationId = peek(organizationId$)
    const organization$ = followOrganization(scope, organizationId)
    const organizations = scope.service('TavrikOrganizationService')
    const dialogs = scope.service('TavrikUiDialogService')
    // Where one app is served there is nothing to choose.
    const hasApps = Object.keys(scope.service('globals').appHosts).length !== 1

    async function permit(key: (typeof ownAccount)[number]['key'], isAllowed: boolean): Promise<unknown> {
      const { samlIsEnabled, scimIsEnabled } = peek(organization$) as {
        samlIsEnabled?: boolean
        scimIsEnabled?: boolean
      }
      if (key === 'canUsersChangeTheirEmails' && isAllowed && (samlIsEnabled || scimIsEnabled)) {
        const question = scope.service('TavrikConfirmService').confirm({
          title: text('ORGANIZATION_PERMISSIONS.CAN_USERS_CHANGE_THEIR_EMAIL_CONFIRM_TITLE'),
          text: text('ORGANIZATION_PERMISSIONS.CAN_USERS_CHANGE_THEIR_EMAIL_CONFIRM_MESSAGE'),
        })
        if (!(await isConfirmed(question))) return false
      }
      return organizations.updatePermissions({ organizationId, permissions: { [key]: isAllowed } })
    }
    const hideActivities = makeSwitches(scope, organization$, 'hideActivitiesInMode')
    const set = (settings: OrganizationSettings) => organizations.updateSettings({ organizationId, settings })
    return () => {
      const organization = organization$.getValue()
      const { settings } = organization
      return (
        <DialogContent>
          <ListSection header={text('ADMINISTRATION.OWN_ACCOUNTS')} footer={text('ADMINISTRATION.OWN_ACCOUNTS_HINT')}>
            {ownAccount.map(({ key, translateId }) => (
              <SwitchRow
                key={key}
                title={text(translateId)}
                value={organization[key] === true}
                onChange={isAllowed => permit(key, isAllowed)}
              />
            ))}
          </ListSection>
          <ListSection header={text('ADMINISTRATION.PRIVACY')}>
            {hiddenActivities.map(({ mode, translateId }) => (
              <SwitchRow
                key={mode}
                title={text(translateId)}
                value={settings.hideActivitiesInMode?.[mode] === true}
                onChange={isHidden => hideActivities(mode, isHidden)}
              />
            ))}
            <SwitchRow
              title={text('ORGANIZATION_PRIVACY.HIDE_ACTIVITY_TIMESTAMPS')}
              value={settings.hideActivityTimestamps === true}
              onChange={hideActivityTimestamps => set({ hideActivityTimestamps })}
            />
          </ListSection>
          <ListSection>
            <SwitchRow
              title={text('ORGANIZATION_PRIVACY.PREVENT_EXTERNAL_USER_ACCESSES')}
              subTitle={text('ADMINISTRATION.MEMBERS_ONLY_HINT')}
              value={settings.preventExternalUserAccesses === true}
              onChange={preventExternalUserAccesses => set({ preventExternalUserAccesses })}
            />
            {hasApps && (
              <DialogToggle
                opens={() =>
                  dialogs.createDialog(
                    'OrganizationAppPermissionsDialog',
                    { organization$ },
                    { containerKey: $dialog.containerKey },
                  )
                }
              >
                <ListRow tag="button" title={text('APPS')} opens="page" />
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
    OrganizationPermissionsDialog: typeof OrganizationPermissionsDialog
  }
}
