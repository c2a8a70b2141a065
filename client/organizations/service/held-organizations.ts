/**
 * Keeps the organizations of whoever is signed in, as the store tells them. Only the answer to the last question
 * counts.
 */
import { type Needs, ObservableValue, peek, type Scope } from '#client/core'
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
  const isLoading$ = ObservableValue.withOptions(true, { distinctUntilChanged: true })
  const userId$ = scope.ComputedObservableValue(() =>
    AuthenticationService.isAuthenticated() ? AuthenticationService.getCurrentUserId() : undefined,
  )
  let current: Promise<void>

  function reload(): void {
    const own: Promise<void> = AuthenticationService.checkAuthenticated()
      .then(() => (peek(userId$) === undefined ? undefined : TavrikStore.organizations().load()))
      .then(
        container => void (own === current && container$.setValue(container)),
        // What is held stays. They are asked for again with the next change, and when the connection is back.
        error => console.error('Organizations could not be loaded', error),
      )
      .then(() => (own === current ? isLoading$.setValue(false) : current))
    current = own
  }

  reload()
  TavrikStore.organizations().subscribe(reload)
  TavrikStore.onReconnectSucceeded(() => peek(container$) ?? reload())
  userId$.onChange(() => {
    container$.setValue(undefined)
    isLoading$.setValue(true)
    reload()
  })

  const organizationsById$ = scope.ComputedObservableValue(
    (): OrganizationsById =>
      Object.fromEntries(
        (container$.getValue()?.organizations ?? []).map(each => [each.id, { ...each, role: findRole(each.roleId) }]),
      ),
  )
  return {
    organizationsById$,
    primaryOrganizationId$: scope.ComputedObservableValue(() => container$.getValue()?.primaryOrganizationId),
    isLoading$: isLoading$.readOnly(),
    /** No load is under way after this. */
    whenLoaded: () => current,
  }
}
