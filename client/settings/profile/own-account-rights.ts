import type { Scope } from '#client/core'

type OwnName = 'canUsersChangeTheirNames' | 'canUsersChangeTheirUsernames'

/**
 * What the organization that manages the user's account lets them change. Whoever manages its accounts may change their
 * own, too. A rendering follows it.
 */
export function followOwnAccountRights(scope: Scope): (permission: OwnName) => boolean {
  const { organizationOfCurrentUser$ } = scope.service('TavrikOrganizationService')
  const { hasPermissionsInResource } = scope.service('UserAccessService')
  return permission => {
    const organization = organizationOfCurrentUser$.getValue()
    return (
      organization?.[permission] !== false ||
      hasPermissionsInResource({ organizationId: organization.id, permissions: ['updateOrganizationUsers'] })
    )
  }
}
