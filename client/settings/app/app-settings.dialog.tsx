import { text } from '#client/core'
import { DynamicComponent } from '#client/shell'
import { DialogContent, defineDialog, List as Rows } from '#client/ui'
import { AboutSettings } from './about-settings'
import { OfflineStorageSettings } from './offline-storage-settings'

/** What this app lets people choose, and what this device keeps. */
export const AppSettingsDialog = defineDialog(
  'AppSettingsDialog',
  { isForm: false, title: () => text('APP_SETTINGS.TITLE') },
  () => () => (
    <DialogContent>
      <Rows>
        <DynamicComponent component="tavrik-install-app-banner" isDecoration />
        <DynamicComponent component="tavrik-base-app-settings" />
        <OfflineStorageSettings />
        <AboutSettings />
      </Rows>
    </DialogContent>
  ),
)

declare module '#client/ui' {
  interface Dialogs {
    AppSettingsDialog: typeof AppSettingsDialog
  }
}
