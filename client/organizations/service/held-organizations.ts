/**
 * Keeps the organizations of whoever is signed in, as the store tells them. Only the answer to the last question
 * counts.
 */
import { type Needs, ObservableValue, peek, type Scope } from '#client/core'
import { retryWhenConnected } from '#client/ui'
import type { Organization, OrganizationsContainer } from '#contract/organizations'
import { TavrikError } from '#shared/errors/errors'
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
  let failure: TavrikError | undefined

  function reload(): void {
    const own: Promise<void> = AuthenticationService.checkAuthenticated()
      .then(() => (peek(userId$) === undefined ? undefined : TavrikStore.organizations().load()))
      .then(
        container => {
          if (own !== current) return
          failure = undefined
          container$.setValue(container)
        },
        // What is held stays.
        error => {
          if (own === current) failure = TavrikError.from(error)
          console.error('Organizations could not be loaded', error)
        },
      )
      .then(() => (own === current ? isLoading$.setValue(false) : current))
    current = own
  }

  reload()
  TavrikStore.organizations().subscribe(reload)
  retryWhenConnected(scope, () => (failure ? [failure] : []), reload, TavrikStore)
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
