import { sortBy } from 'es-toolkit'
import { peek, text } from '#client/core'
import { getTranslatedErrorMessage } from '#client/shell'
import { Button, DialogContent, DialogHeader, defineDialog, isConfirmed, ListRow, ListSection } from '#client/ui'
import type { Member } from '#contract/organizations'
import { type AppType, apps } from '#shared/apps/apps'
import { isAppServed } from '#shared/apps/served-apps'
import { TavrikError } from '#shared/errors/errors'
import { type AdministeredOrganization, administer } from '../administer'
import { everybody } from '../people'

/** The apps that a member has, and those that can be added. */
export const OrganizationUserAppsDialog = defineDialog<AdministeredOrganization & { user: Member }>(
  'OrganizationUserAppsDialog',
  { isForm: false, size: 'large' },
  ({ user$, organization$, resources$ }, scope) => {
    const given = peek(user$)
    const organizations = scope.service('TavrikOrganizationService')
    const { hasPermissionsInResource } = scope.service('UserAccessService')
    const { getAppShortName } = scope.service('SharedAppLogic')
    const { appHosts } = scope.service('globals')
    const { organizationId, run } = administer(scope, { organization$, resources$ })

    const mayInstall = hasPermissionsInResource({ organizationId, permissions: ['installAppsForOrganizationUsers'] })
    const mayRemove = hasPermissionsInResource({ organizationId, permissions: ['uninstallAppsForOrganizationUsers'] })
    async function change(appType: AppType, isInstalled: boolean): Promise<void> {
      const values = { app: getAppShortName(appType) }
      const questions = scope.service('TavrikConfirmService')
      const question = isInstalled
        ? questions.confirmDelete({
            title: text('STORE.ACTIONS.UNINSTALL_APP'),
            text: text('CONFIRM_APP_UNINSTALL_FOR_USER_TEXT', values),
            okButtonText: text('BUTTONS.UNINSTALL'),
          })
        : questions.confirm({
            title: text('STORE.ACTIONS.INSTALL_APP'),
            text: text('CONFIRM_APP_INSTALLATION_FOR_USER_TEXT', values),
            okButtonText: text('BUTTONS.INSTALL'),
          })
      if (!(await isConfirmed(question))) return
      const address = { organizationId, userId: given.id, appType }
      await run(
        isInstalled ? organizations.uninstallAppForUser(address) : organizations.installAppForUser(address),
      ).catch(error =>
        scope.service('ToastService').error(text('ADMINISTRATION.NOT_CHANGED'), {
          message: getTranslatedErrorMessage(TavrikError.from(error).toRecord()),
        }),
      )
    }
    return () => {
      const user = everybody(resources$.getValue()).find(({ id }) => id === given.id) ?? given
      const installed = new Set((user.appInstances ?? []).map(({ appType }) => appType))
      const organization = organization$.getValue()
      const all = sortBy(
        Object.values(apps).filter(
          ({ type }) =>
            installed.has(type) ||
            (isAppServed(appHosts, type) &&
              organizations.isAppInstallableForOrganization({ organization, appType: type })),
        ),
        [({ type }) => getAppShortName(type)],
      )
      return (
        <>
          <DialogHeader title={text('APPS')} />
          <DialogContent>
            <ListSection>
              {all.map(({ type }) => {
                const isInstalled = installed.has(type)
                return (
                  <ListRow
                    key={type}
                    title={getAppShortName(type)}
                    actions={
                      (isInstalled ? mayRemove : mayInstall) && (
                        <Button size="s" onPress={() => change(type, isInstalled)}>
                          {text(isInstalled ? 'BUTTONS.REMOVE' : 'BUTTONS.ADD')}
                        </Button>
                      )
                    }
                  />
                )
              })}
            </ListSection>
          </DialogContent>
        </>
      )
    }
  },
)

declare module '#client/ui' {
  interface Dialogs {
    OrganizationUserAppsDialog: typeof OrganizationUserAppsDialog
  }
}
