import { tavrikIsOnMobilePhone, text } from '#client/core'
import { Button, defineDialog } from '#client/ui'
import { NavigationContent, OrganizationButton } from './content'

/** The navigation over the screen, until somebody has chosen where to go: from the side, on phones from below. */
export const NavigationDialog = defineDialog(
  'NavigationDialog',
  {
    title: () => text('NAVIGATION.TITLE'),
    mode: tavrikIsOnMobilePhone ? 'modal' : 'overlay',
    showHeader: false,
    isForm: false,
    containerKey: 'tavrik-navigation-dialog',
    dialogClassNames: ['tavrik-navigation-dialog'],
  },
  (_, scope, $dialog) => {
    const { canDock$, setDocked } = scope.service('NavigationDialogService')
    async function dock(): Promise<void> {
      await $dialog.cancel()
      setDocked(true)
    }
    return () => (
      <div class="tavrik-navigation-dialog__content">
        <div class="ui-sidebar__head">
          <OrganizationButton />
          {canDock$.getValue() && (
            <Button
              kind="quiet"
              icon="layout-sidebar-left-expand"
              label={text('NAVIGATION.DOCK')}
              onPress={() => void dock()}
            />
          )}
          <Button kind="quiet" icon="x" label={text('UI.DIALOG.CLOSE')} onPress={() => void $dialog.cancel()} />
        </div>
        <NavigationContent />
      </div>
    )
  },
)

declare module '#client/ui' {
  interface Dialogs {
    NavigationDialog: typeof NavigationDialog
  }
}
