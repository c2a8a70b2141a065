/**
 * What administrators ask of the server directly. It needs a connection; the store hears of the outcome as everybody
 * does.
 */
import { verifyPassword } from '#client/account'
import { isCancel, type Needs, text } from '#client/core'
import { getTranslatedErrorMessage } from '#client/shell'
import type { BodyOf } from '#contract/define'
import type { OrganizationSettings } from '#contract/organizations'
import { TavrikError } from '#shared/errors/errors'

type In<Values = object> = { organizationId: number } & Values
type OfMember = In<{ userId: number }>
type OfApp = OfMember & { appType: string }

export function makeAdministration({ HttpService: http, Injector }: Needs<'HttpService' | 'Injector'>) {
  const toasts = () => Injector.get('ToastService')
  const sayingFailure = <T>(asked: Promise<T>): Promise<T> =>
    asked.catch(error => {
      if (isCancel(error)) throw error
      const message = getTranslatedErrorMessage(TavrikError.from(error).toRecord())
      toasts().create({ type: 'error', message, showOkayButton: true })
      throw error
    })
  /** The server asks for the password before what decides who signs in, unless it was typed a moment ago. */
  const confirming = <T>(ask: () => Promise<T>): Promise<T> =>
    ask().catch(async error => {
      if (TavrikError.from(error).key !== 'PASSWORD_NEEDED') throw error
      await verifyPassword({ service: name => Injector.get(name) })
      return ask()
    })
  const removeFromResources = (address: OfMember & { appType?: string }) =>
    http.ask('DELETE organizations/:organizationId/members/:userId/accesses', address)

  const signingIn = async () =>
    (await Injector.get('tavrikLazyLoad').load('tavrik.auth.login', ['ThirdPartyAuthenticationService']))
      .ThirdPartyAuthenticationService

  return {
    addUserToOrganization: ({ organizationId, ...member }: In<BodyOf<'POST organizations/:organizationId/members'>>) =>
      sayingFailure(http.ask('POST organizations/:organizationId/members', member, { organizationId })),
    inviteUserToOrganization: ({
      organizationId,
      ...invited
    }: In<BodyOf<'POST organizations/:organizationId/members/invites'>>) =>
      sayingFailure(http.ask('POST organizations/:organizationId/members/invites', invited, { organizationId })),
    removeUserFromOrganization: (address: OfMember) =>
      sayingFailure(http.ask('DELETE organizations/:organizationId/members/:userId', address)),
    async acquireUser({ organizationId, userUUID }: In<{ userUUID: string }>): Promise<null> {
      await sayingFailure(http.ask('POST organizations/:organizationId/acquisition', { userUUID }, { organizationId }))
      toasts()
        .create({ type: 'success', message: text('ORGANIZATION_ACQUISITION_SUCCESS'), showOkayButton: true })
        .setToastTimeout(5000)
      return null
    },

    updateSettings({ organizationId, settings }: In<{ settings: OrganizationSettings }>) {
      const asked = confirming(() =>
        http.ask('PUT organizations/:organizationId/settings', { settings }, { organizationId }),
      )
      // Whoever types a list of addresses is told beside it.
      return settings.ipAddressRestrictions ? asked : sayingFailure(asked)
    },
    updatePermissions: ({
      organizationId,
      permissions,
    }: In<{ permissions: BodyOf<'PUT organizations/:organizationId/permissions'> }>) =>
      sayingFailure(
        confirming(() => http.ask('PUT organizations/:organizationId/permissions', permissions, { organizationId })),
      ),
    updateSAMLConfig: ({ organizationId, config }: In<{ config: BodyOf<'PUT organizations/:organizationId/saml'> }>) =>
      confirming(() => http.ask('PUT organizations/:organizationId/saml', config, { organizationId })),
    updateSCIMConfig: ({ organizationId, config }: In<{ config: BodyOf<'PUT organizations/:organizationId/scim'> }>) =>
      sayingFailure(confirming(() => http.ask('PUT organizations/:organizationId/scim', config, { organizationId }))),
    /** The answer is the only place where the secret can be read. */
    generateSCIMSecret: ({ organizationId }: In) =>
      sayingFailure(confirming(() => http.ask('POST organizations/:organizationId/scim/secret', { organizationId }))),
    deleteSCIMSecret: ({ organizationId }: In) =>
      sayingFailure(confirming(() => http.ask('DELETE organizations/:organizationId/scim/secret', { organizationId }))),
    getSAMLUrlsForUser: async ({ emailOrUsername }: { emailOrUsername: string }) =>
      (await signingIn()).findSignOnUrls(emailOrUsername),
    authenticateWithSAMLUrl: async (url: string) => (await signingIn()).signOn(url),
    installAppForUser: (address: OfApp) =>
      http.ask('PUT organizations/:organizationId/users/:userId/apps/:appType', address),
    uninstallAppForUser: (address: OfApp) =>
      http.ask('DELETE organizations/:organizationId/users/:userId/apps/:appType', address),
    removeUserFromResourcesOfApp: (address: OfApp) => removeFromResources(address),
    removeUserFromResourcesOfAllApps: ({ organizationId, userId }: OfMember) =>
      removeFromResources({ organizationId, userId }),
    importOrganizationUsers: ({ organizationId, users }: In<{ users: { name: string; email: string }[] }>) =>
      http.ask('POST organizations/:organizationId/users/import', { users }, { organizationId }),
  }
}
