import type { Needs } from '#client/core'
import type { Organization, OrganizationPermissions } from '#contract/organizations'

export interface ThirdPartyProvider {
  displayName: string
  /** The organization's own field that allows it. */
  permissionKey: keyof OrganizationPermissions
}

/** `OrganizationIdentityAndProvisioningService`: which ways in an organization leaves to the accounts that it manages. */
export interface OrganizationIdentityAndProvisioningService {
  /** Those that this server is set up for. */
  getThirdPartyProviders(): readonly ThirdPartyProvider[]
  updatePermissions(given: {
    organizationId: number
    permissions: Partial<OrganizationPermissions>
  }): Promise<Organization>
}

declare module '#client/core' {
  interface Services {
    OrganizationIdentityAndProvisioningService: OrganizationIdentityAndProvisioningService
  }
}

const permissionKeys: Readonly<Record<string, keyof OrganizationPermissions>> = {
  google: 'canUsersLoginWithGoogle',
  apple: 'canUsersLoginWithApple',
  microsoft: 'canUsersLoginWithMicrosoft',
  facebook: 'canUsersLoginWithFacebook',
  trello: 'canUsersLoginWithTrello',
}

export const makeIdentityService = ({
  ThirdPartyAuthenticationService: { providers },
  TavrikOrganizationService,
  globals: { signInProviders },
}: Needs<
  'ThirdPartyAuthenticationService' | 'TavrikOrganizationService' | 'globals'
>): OrganizationIdentityAndProvisioningService => ({
  getThirdPartyProviders: () =>
    Object.values(providers)
      .toSorted((a, b) => a.sortOrder - b.sortOrder)
      .flatMap(({ name, displayName }) => {
        const permissionKey = permissionKeys[name]
        return permissionKey && signInProviders.includes(name) ? [{ displayName, permissionKey }] : []
      }),
  updatePermissions: given => TavrikOrganizationService.updatePermissions(given),
})
