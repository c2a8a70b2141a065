import type { Observable, Scope } from '#client/core'
import type { List } from '#contract/lists'
import type { Permission } from '#shared/people/roles'

/**
 * Whether the user's role in a list allows all of this, as it is at any moment. Until the store has answered, as far as the page
 * knows: buttons that came a moment later moved what stood beside them.
 */
export function followPermission(
  scope: Scope,
  { id: listId, workspaceId }: Pick<List, 'id' | 'workspaceId'>,
  ...permissions: Permission[]
): Observable<boolean> {
  const { hasPermissionsInResource } = scope.service('UserAccessService')
  const { setupObservablePermissions } = scope.service('TavrikStore').currentUser()
  const answer$ = scope.setupObservableValue(setupObservablePermissions({ listId, workspaceId, permissions }))
  return scope.ComputedObservableValue(() => answer$.getValue() ?? hasPermissionsInResource({ listId, permissions }))
}
