import { sortBy } from 'es-toolkit'
import { type Observable, text } from '#client/core'
import { DialogContent, DialogHeader, defineDialog, ListSection, SwitchRow } from '#client/ui'
import type { Organization } from '#contract/organizations'
import { apps } from '#shared/apps/apps'
import { isAppServed } from '#shared/apps/served-apps'
import { makeSwitches } from '../administer'

/** Which apps members may install. */
export const OrganizationAppPermissionsDialog = defineDialog<{ organization$: Observable<Organization> }>(
  'OrganizationAppPermissionsDialog',
  { isForm: false, size: 'large' },
  ({ organization$ }, scope) => {
    const organizations = scope.service('TavrikOrganizationService')
    const { getAppShortName } = scope.service('SharedAppLogic')
    const { appHosts } = scope.service('globals')
    const allow = makeSwitches(scope, organization$, 'installableApps')
    const shown = sortBy(
      Object.values(apps)
        .filter(({ type }) => isAppServed(appHosts, type))
        .map(({ type }) => ({ type, name: getAppShortName(type) })),
      ['name'],
    )
    return () => {
      const organization = organization$.getValue()
      const { id: organizationId, settings } = organization
      return (
        <>
          <DialogHeader title={text('APPS')} />
          <DialogContent>
            <ListSection header={text('ADMINISTRATION.INSTALLABLE')}>
              {shown.map(({ type, name }) => (
                <SwitchRow
                  key={type}
                  title={name}
                  value={organizations.isAppInstallableForOrganization({ organization, appType: type })}
                  onChange={isAllowed => allow(type, isAllowed)}
                />
              ))}
            </ListSection>
            <ListSection>
              <SwitchRow
                title={text('ORGANIZATION_PRIVACY.HIDE_APP_SELECTOR')}
                value={settings.hideAppSelector === true}
                onChange={hideAppSelector =>
                  organizations.updateSettings({ organizationId, settings: { hideAppSelector } })
                }
              />
            </ListSection>
          </DialogContent>
        </>
      )
    }
  },
)

declare module '#client/ui' {
  interface Dialogs {
    OrganizationAppPermissionsDialog: typeof OrganizationAppPermissionsDialog
  }
}
