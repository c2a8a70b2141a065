import type { Observable, Scope } from '#client/core'
import type { List } from '#contract/lists'
import type { Permission } from '#shared/people/roles'

/** Whether the user's role in a list allows this, as it is at any moment. False until the store has answered. */
export function followPermission(
  scope: Scope,
  { id: listId, workspaceId }: Pick<List, 'id' | 'workspaceId'>,
  permission: Permission,
): Observable<boolean> {
  const { setupObservablePermissions } = scope.service('TavrikStore').currentUser()
  const answer$ = scope.setupObservableValue(
    setupObservablePermissions({ listId, workspaceId, permissions: [permission] }),
  )
  return scope.ComputedObservableValue(() => answer$.getValue() === true)
}
