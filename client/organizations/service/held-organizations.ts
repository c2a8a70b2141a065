/**
 * Keeps the organizations of whoever is signed in, as the store tells them. Only the answer to the last question
 * counts.
 */
import { load, type Needs, ObservableValue, type Scope } from '#client/core'
import type { Organization, OrganizationsContainer } from '#contract/organizations'
import { findRole, type Role } from '#shared/people/roles'

/** Without a role the person is a guest there. */
export type HeldOrganization = Organization & { role?: Role }
export type OrganizationsById = Readonly<Record<number, HeldOrganization>>

export function holdOrganizations(
  scope: Scope,
  { TavrikStore, AuthenticationService }: Needs<'TavrikStore' | 'AuthenticationService'>,
) {
  const container$ = ObservableValue.withOptions<OrganizationsContainer | undefined>(undefined, {
    distinctUntilChanged: true,
  })
  const userId$ = scope.DistinctObservableValue(() =>
    AuthenticationService.isAuthenticated() ? AuthenticationService.getCurrentUserId() : undefined,
  )
  const asked = load(
    scope,
    [userId$],
    async userId => {
      if (userId !== undefined) return TavrikStore.organizations().load()
      // Whoever is found is asked for what they have by the change of `userId$`.
      await AuthenticationService.checkAuthenticated()
      return undefined
    },
    TavrikStore,
  )
  userId$.onChange(() => container$.setValue(undefined))
  // What is held stays where the next answer got lost.
  asked.state$.stream(state => state.at === 'loaded' && container$.setValue(state.value))
  TavrikStore.organizations().subscribe(asked.reload)

  const organizationsById$ = scope.ComputedObservableValue(
    (): OrganizationsById =>
      Object.fromEntries(
        (container$.getValue()?.organizations ?? []).map(each => [each.id, { ...each, role: findRole(each.roleId) }]),
      ),
  )
  return {
    organizationsById$,
    primaryOrganizationId$: scope.ComputedObservableValue(() => container$.getValue()?.primaryOrganizationId),
    isLoading$: asked.isLoading$,
    /** Why nobody knows which there are: what was held before stays. */
    failure$: asked.failure$,
    reload: asked.reload,
    whenLoaded: asked.whenSettled,
  }
}
