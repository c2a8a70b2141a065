import { sortBy } from 'es-toolkit'
import { text } from '#client/core'
import { DialogContent, defineDialog, iconOf, ListRow, ListSection } from '#client/ui'
import { findApp } from '#shared/apps/apps'
import { findOtherApps } from '#shared/apps/served-apps'
import { makeAppLinks } from './app-links'

/** The way to the other apps of the suite: those that the user has, and those that the organization lets them add. */
export const AppSelectionDialog = defineDialog(
  'AppSelectionDialog',
  { isForm: false, size: 'small', bringsField: true, title: () => text('APPS') },
  (_, scope, $dialog) => {
    const { appType, appHosts } = scope.service('globals')
    const { currentUser$ } = scope.service('AuthenticationService')
    const { organizationOfCurrentUser$, isAppInstallableForOrganization } = scope.service('TavrikOrganizationService')
    const { getAppDescription, getAppShortName } = scope.service('SharedAppLogic')
    const { didUserIntentToOpenContentInANewTab } = scope.service('TavrikGlobalEventService')
    const links = makeAppLinks(scope)

    return () => {
      const organization = organizationOfCurrentUser$.getValue()
      const others = findOtherApps({
        hosts: appHosts,
        appType,
        installed: currentUser$.getValue()?.appInstances,
        canInstall: type => Boolean(organization) && isAppInstallableForOrganization({ organization, appType: type }),
      })
      return (
        <DialogContent>
          <ListSection>
            <ListRow
              icon={iconOf(findApp(appType)?.iconClassNames)}
              title={getAppShortName(appType)}
              subTitle={getAppDescription(appType)}
              isSelected
            />
          </ListSection>
          {others.length > 0 && (
            <ListSection isMenu>
              {sortBy(others, [({ type }) => getAppShortName(type)]).map(app => (
                <ListRow
                  key={app.type}
                  role="menuitem"
                  icon={iconOf(app.iconClassNames)}
                  title={getAppShortName(app.type)}
                  subTitle={getAppDescription(app.type)}
                  href={links.getHref(app)}
                  opens="page"
                  onPress={event => {
                    if (didUserIntentToOpenContentInANewTab(event)) return
                    links.open(app, event)
                    void $dialog.submit()
                  }}
                />
              ))}
            </ListSection>
          )}
        </DialogContent>
      )
    }
  },
)

declare module '#client/ui' {
  interface Dialogs {
    AppSelectionDialog: typeof AppSelectionDialog
  }
}
