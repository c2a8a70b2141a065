import { peek, text } from '#client/core'
import { DialogContent, DialogHeader, DialogToggle, defineDialog, Icon, ListRow, ListSection } from '#client/ui'

/** The pages, in the order in which they are offered. */
const TavrikUserSettingTabs = {
  profile: { dialog: 'ProfileSettingsDialog', title: 'PROFILE.SETTINGS.TITLE', icon: 'user' },
  security: { dialog: 'UserAuthenticationDialog', title: 'SECURITY.TITLE', icon: 'shield-lock' },
  appearance: { dialog: 'AppearanceSettingsDialog', title: 'APPEARANCE.TITLE', icon: 'palette' },
  integrations: { dialog: 'UserIntegrationsDialog', title: 'PROFILE.TABS.INTEGRATIONS', icon: 'plug' },
  app: { dialog: 'AppSettingsDialog', title: 'APP_SETTINGS.TITLE', icon: 'adjustments' },
  tags: { dialog: 'UserTagsSettingsDialog', title: 'USER_TAGS_CONTROL.HEADING', icon: 'star' },
} as const
export type UserSettingTab = keyof typeof TavrikUserSettingTabs

/** The one place for all that concerns the own account. Where there is room, a page stands beside the list of them. */
export const UserSettingsDialog = defineDialog<{ initialTab?: UserSettingTab }>(
  'UserSettingsDialog',
  { useAsMaster: true, isForm: false, size: 'large' },
  ({ initialTab$ }, scope, $dialog) => {
    const dialogs = scope.service('TavrikUiDialogService')
    const opens = (tab: UserSettingTab) =>
      dialogs.createDialog(TavrikUserSettingTabs[tab].dialog, {}, { containerKey: $dialog.containerKey })
    const tabs = Object.keys(TavrikUserSettingTabs) as UserSettingTab[]
    const wanted = tabs.find(tab => tab === peek(initialTab$))
    if (wanted && !$dialog.isMaster) scope.after(0, () => void opens(wanted).open())

    const entries = () =>
      tabs.map(tab => {
        const { title, icon } = TavrikUserSettingTabs[tab]
        return (
          <DialogToggle key={tab} opens={() => opens(tab)} isInitialDetails={tab === (wanted ?? 'profile')}>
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
      })

    return () => (
      <>
        <DialogHeader title={text('ACCOUNT.MENU.SETTINGS')} />
        {$dialog.isMaster ? (
          <nav class="tavrik-ui-dialog__nav">{entries()}</nav>
        ) : (
          <DialogContent>
            <ListSection>{entries()}</ListSection>
          </DialogContent>
        )}
      </>
    )
  },
)

declare module '#client/ui' {
  interface Dialogs {
    UserSettingsDialog: typeof UserSettingsDialog
  }
}
