import type { Observable, Scope } from '#client/core'
import type { List } from '#contract/lists'
import type { Permission } from '#shared/people/roles'

/** What the person's role lets them do with the entries of a list, as it is at any moment. */
export interface EntryRights {
  canCreate$: Observable<boolean>
  canEdit$: Observable<boolean>
  canArchive$: Observable<boolean>
}

/** Nothing, until the store has answered. */
export function followEntryRights(scope: Scope, { id: listId, workspaceId }: List): EntryRights {
  const { setupObservablePermissions } = scope.service('TavrikStore').currentUser()
  function may(permission: Permission): Observable<boolean> {
    const answer$ = scope.setupObservableValue(
      setupObservablePermissions({ listId, workspaceId, permissions: [permission] }),
    )
    return scope.ComputedObservableValue(() => answer$.getValue() === true)
  }
  return {
    canCreate$: may('createListEntries'),
    canEdit$: may('updateListEntries'),
    canArchive$: may('deprecateListEntries'),
  }
}
