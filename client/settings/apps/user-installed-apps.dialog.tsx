import { ignoreCancel, text } from '#client/core'
import { Button, DialogContent, defineDialog, ListRow, ListSection, List as Rows } from '#client/ui'

/** The apps of the suite that this account is used with. The last one stays: without any the account is of no use. */
export const UserInstalledAppsDialog = defineDialog(
  'UserInstalledAppsDialog',
  { isForm: false, title: () => text('INSTALLED_APPS.TITLE') },
  (_, scope) => {
    const { currentUser$ } = scope.service('AuthenticationService')
    const { getAppDescription, getAppName } = scope.service('SharedAppLogic')
    const { appType: currentAppType } = scope.service('globals')
    const dialogs = scope.service('TavrikUiDialogService')
    const remove = (appType: string) =>
      void dialogs.createDialog('UninstallAppDialog', { appType }).open().catch(ignoreCancel)
    return () => {
      const installed = currentUser$.getValue()?.appInstances ?? []
      return (
        <DialogContent>
          <Rows>
            <ListSection footer={text('INSTALLED_APPS.HINT')}>
              {installed.map(({ appType }) => (
                <ListRow
                  key={appType}
                  icon="apps"
                  title={getAppName(appType)}
                  subTitle={appType === currentAppType ? text('INSTALLED_APPS.CURRENT') : getAppDescription(appType)}
                  actions={
                    installed.length > 1 && (
                      <Button
                        size="s"
                        aria-label={text('UNINSTALL_APP_CONFIRMATION.HEADING', { appName: getAppName(appType) })}
                        onPress={() => remove(appType)}
                      >
                        {text('INSTALLED_APPS.REMOVE')}
                      </Button>
                    )
                  }
                />
              ))}
            </ListSection>
          </Rows>
        </DialogContent>
      )
    }
  },
)

declare module '#client/ui' {
  interface Dialogs {
    UserInstalledAppsDialog: typeof UserInstalledAppsDialog
  }
}
