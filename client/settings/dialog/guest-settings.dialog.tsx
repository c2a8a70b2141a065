import { text } from '#client/core'
import { DialogContent, defineDialog, List } from '#client/ui'
import { DarkThemeSettings } from '../appearance/dark-theme-settings'
import { ProfileLocaleSettings } from '../profile/locale-settings'

/** What somebody without an account can choose. It lasts as long as the tab. */
export const GuestSettingsDialog = defineDialog(
  'GuestSettingsDialog',
  { isForm: false, size: 'small', title: () => text('ACCOUNT.MENU.SETTINGS') },
  () => () => (
    <DialogContent>
      <List>
        <ProfileLocaleSettings />
        <DarkThemeSettings />
      </List>
    </DialogContent>
  ),
)

declare module '#client/ui' {
  interface Dialogs {
    GuestSettingsDialog: typeof GuestSettingsDialog
  }
}
