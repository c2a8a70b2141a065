import './user-settings.css'
import { carryOut, ignoreCancel, keepTrying, ObservableValue, peek, text } from '#client/core'
import {
  DialogContent,
  DialogHeader,
  DialogToggle,
  defineDialog,
  hasDialog,
  Icon,
  type IconName,
  ListRow,
  ListSection,
} from '#client/ui'

/** The pages, in the order in which they are offered. */
const TavrikUserSettingTabs = {
  profile: { dialog: 'ProfileSettingsDialog', title: 'PROFILE.SETTINGS.TITLE', icon: 'user' },
  security: { dialog: 'UserAuthenticationDialog', title: 'SECURITY.TITLE', icon: 'shield-lock' },
  notifications: { dialog: 'NotificationSettingsDialog', title: 'NOTIFICATIONS.POPUP.HEADER', icon: 'bell' },
  appearance: { dialog: 'AppearanceSettingsDialog', title: 'APPEARANCE.TITLE', icon: 'palette' },
  app: { dialog: 'AppSettingsDialog', title: 'APP_SETTINGS.TITLE', icon: 'adjustments' },
  tags: { dialog: 'UserTagsSettingsDialog', title: 'USER_TAGS_CONTROL.HEADING', icon: 'star' },
  integrations: { dialog: 'UserIntegrationsDialog', title: 'PROFILE.TABS.INTEGRATIONS', icon: 'plug' },
  privacy: { dialog: 'UserPrivacyDialog', title: 'PROFILE.SETTINGS.PRIVACY.PRIVACY_DIALOG_TITLE', icon: 'lock' },
  archive: { dialog: 'UserArchiveDialog', title: 'GLOBAL_SEARCH.ARCHIVE', icon: 'archive' },
} as const
/** Those of the organization, for whoever manages it. */
const organizationTabs = {
  organization: { dialog: 'OrganizationSettingsDialog', title: 'ORGANIZATION_TABS.SETTINGS', icon: 'building' },
  usersAndGroups: { dialog: 'OrganizationUsersAndGroupsDialog', title: 'ORGANIZATION_TABS.USERS', icon: 'users' },
  resources: { dialog: 'OrganizationResourcesDialog', title: 'ORGANIZATION_TABS.RESOURCES', icon: 'folders' },
  permissions: { dialog: 'OrganizationPermissionsDialog', title: 'ORGANIZATION_TABS.PERMISSIONS', icon: 'lock-access' },
  identity: {
    dialog: 'OrganizationIdentityAndProvisioningDialog',
    title: 'ORGANIZATION_TABS.IDENTITY',
    icon: 'id-badge',
  },
  monitoring: { dialog: 'OrganizationMonitoringDialog', title: 'ORGANIZATION_TABS.MONITORING', icon: 'activity' },
  automations: { dialog: 'OrganizationAutomationsDialog', title: 'ORGANIZATION_TABS.AUTOMATIONS', icon: 'bolt' },
} as const
const allTabs = { ...TavrikUserSettingTabs, ...organizationTabs }
export type UserSettingTab = keyof typeof allTabs

const personalTabs = Object.keys(TavrikUserSettingTabs) as UserSettingTab[]
/** As far as this build has their pages. */
const builtOrganizationTabs = (Object.keys(organizationTabs) as UserSettingTab[]).filter(tab =>
  hasDialog(allTabs[tab].dialog),
)

/**
 * The one place for all that concerns the own account and the organization. Where there is room, a page stands beside
 * the list of them.
 */
export const UserSettingsDialog = defineDialog<{ initialTab?: UserSettingTab; organizationId?: number }>(
  'UserSettingsDialog',
  { useAsMaster: true, isForm: false, size: 'large', dialogClassNames: ['tavrik-settings'] },
  ({ initialTab$, organizationId$ }, scope, $dialog) => {
    const dialogs = scope.service('TavrikUiDialogService')
    const organizations = scope.service('TavrikOrganizationService')
    const organizationId =
      peek(organizationId$) ??
      peek(scope.service('SelectedOrganizationService').selectedOrganizationId$) ??
      peek(organizations.primaryOrganizationId$)
    const canManage$ = ObservableValue(false)
    const wantedOfOrganization = builtOrganizationTabs.find(tab => tab === peek(initialTab$))
    if (builtOrganizationTabs.length && organizationId)
      // Until there is an answer its pages are not offered.
      keepTrying(scope, async () => {
        const canManage = await organizations.canCurrentUserManageOrganization({ organizationId })
        canManage$.setValue(canManage)
        // Beside the list, its entry there opens it as soon as it comes.
        if (canManage && wantedOfOrganization && !$dialog.isMaster) carryOut(opens(wantedOfOrganization).open())
      })()

    const opens = (tab: UserSettingTab) => {
      const input = tab in organizationTabs ? { organizationId } : {}
      return dialogs.createDialog(allTabs[tab].dialog as never, input as never, { containerKey: $dialog.containerKey })
    }
    const wanted = personalTabs.find(tab => tab === peek(initialTab$))
    if (wanted && !$dialog.isMaster) scope.after(0, () => void opens(wanted).open().catch(ignoreCancel))

    const drawEntry = (tab: UserSettingTab) => {
      const { title, icon }: { title: Parameters<typeof text>[0]; icon: IconName } = allTabs[tab]
      const isInitial = tab === (wanted ?? 'profile') || tab === wantedOfOrganization
      return (
        <DialogToggle key={tab} opens={() => opens(tab)} isInitialDetails={isInitial}>
          {$dialog.isMaster ? (
            <button type="button" class="ui-nav-row">
              <Icon name={icon} />
              {text(title)}
            </button>
          ) : (
            <ListRow icon={icon} title={text(title)} opens="page" onPress={() => {}} />
          )}
        </DialogToggle>
      )
    }
    return () => {
      const ofOrganization = canManage$.getValue() ? builtOrganizationTabs : []
      return (
        <>
          <DialogHeader title={text('ACCOUNT.MENU.SETTINGS')} />
          {$dialog.isMaster ? (
            <nav class="tavrik-ui-dialog__nav">
              {personalTabs.map(drawEntry)}
              {ofOrganization.length > 0 && <p class="ui-nav-label">{text('ORGANIZATION_TABS.HEADING')}</p>}
              {ofOrganization.map(drawEntry)}
            </nav>
          ) : (
            <DialogContent>
              <ListSection>{personalTabs.map(drawEntry)}</ListSection>
              {ofOrganization.length > 0 && (
                <ListSection header={text('ORGANIZATION_TABS.HEADING')}>{ofOrganization.map(drawEntry)}</ListSection>
              )}
            </DialogContent>
          )}
        </>
      )
    }
  },
)

declare module '#client/ui' {
  interface Dialogs {
    UserSettingsDialog: typeof UserSettingsDialog
  }
}
