import { ignoreCancel, text } from '#client/core'
import { Button, DialogContent, defineDialog, ListRow, ListSection, List as Rows } from '#client/ui'
import { findApp } from '#shared/apps/apps'
import { isAppServed } from '#shared/apps/served-apps'
import { makeAppLinks } from './app-links'

/** The apps of the suite that this account is used with. The last one stays: without any the account is of no use. */
export const UserInstalledAppsDialog = defineDialog(
  'UserInstalledAppsDialog',
  { isForm: false, title: () => text('INSTALLED_APPS.TITLE') },
  (_, scope) => {
    const { currentUser$ } = scope.service('AuthenticationService')
    const { getAppDescription, getAppName } = scope.service('SharedAppLogic')
    const { appType: currentAppType, appHosts } = scope.service('globals')
    const { organizationOfCurrentUser$ } = scope.service('TavrikOrganizationService')
    const dialogs = scope.service('TavrikUiDialogService')
    const links = makeAppLinks(scope)
    function linkTo(appType: string): object {
      const app = findApp(appType)
      const isHidden = organizationOfCurrentUser$.getValue()?.settings.hideAppSelector === true
      if (!app || isHidden || appType === currentAppType || !isAppServed(appHosts, appType)) return {}
      return { href: links.getHref(app), onPress: (event: MouseEvent) => links.open(app, event) }
    }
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
                  {...linkTo(appType)}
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
