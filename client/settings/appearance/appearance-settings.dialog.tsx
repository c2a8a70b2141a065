import { tavrikIsOnMobilePhone, text } from '#client/core'
import { DialogContent, defineDialog, List } from '#client/ui'
import { DarkThemeSettings } from './dark-theme-settings'
import { SelectTheme } from './select-theme'

/** Phones show no background, so there is none to choose. */
export const AppearanceSettingsDialog = defineDialog(
  'AppearanceSettingsDialog',
  { isForm: false, title: () => text('APPEARANCE.TITLE') },
  () => () => (
    <DialogContent>
      <List>
        <DarkThemeSettings />
        {!tavrikIsOnMobilePhone && <SelectTheme />}
      </List>
    </DialogContent>
  ),
)

declare module '#client/ui' {
  interface Dialogs {
    AppearanceSettingsDialog: typeof AppearanceSettingsDialog
  }
}
