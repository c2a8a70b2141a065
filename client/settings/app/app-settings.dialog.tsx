import type { FunctionComponent } from 'preact'
import { text } from '#client/core'
import { DynamicComponent, findElement } from '#client/shell'
import { DialogContent, defineDialog, Loaded, load, List as Rows } from '#client/ui'
import { AboutSettings } from './about-settings'
import { OfflineStorageSettings } from './offline-storage-settings'

/** Says what went wrong, and tries again. */
const FirstOnceMore = () => <DynamicComponent component="tavrik-base-app-settings" />

/** What this app lets people choose, and what this device keeps. */
export const AppSettingsDialog = defineDialog(
  'AppSettingsDialog',
  { isForm: false, title: () => text('APP_SETTINGS.TITLE') },
  (_, scope) => {
    const { getComponent } = scope.service('appConfig')
    /** The others wait for the first section: they would move down when it comes. */
    async function openFirst(): Promise<{ First: FunctionComponent<object> | undefined }> {
      const name = await getComponent('tavrik-base-app-settings')
      return { First: name ? await findElement(scope, name)?.() : undefined }
    }
    const first = load(scope, () => openFirst().catch(() => ({ First: FirstOnceMore })))
    return () => (
      <DialogContent>
        <Loaded of={first}>
          {({ First }) => (
            <Rows>
              <DynamicComponent component="tavrik-install-app-banner" isDecoration />
              {First && <First />}
              <OfflineStorageSettings>
                <AboutSettings />
              </OfflineStorageSettings>
            </Rows>
          )}
        </Loaded>
      </DialogContent>
    )
  },
)

declare module '#client/ui' {
  interface Dialogs {
    AppSettingsDialog: typeof AppSettingsDialog
  }
}
