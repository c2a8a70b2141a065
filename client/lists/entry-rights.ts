import { followPermission } from '#client/controls'
import type { Observable, Scope } from '#client/core'
import type { List } from '#contract/lists'

/** What the person's role lets them do with the entries of a list, as it is at any moment. */
export interface EntryRights {
  canCreate$: Observable<boolean>
  canEdit$: Observable<boolean>
  canArchive$: Observable<boolean>
}

export const followEntryRights = (scope: Scope, list: List): EntryRights => ({
  // Whoever may only add entries does so in forms: a view would show them none.
  canCreate$: followPermission(scope, list, 'createListEntries', 'getListEntries'),
  canEdit$: followPermission(scope, list, 'updateListEntries'),
  canArchive$: followPermission(scope, list, 'deprecateListEntries'),
})

/** Whether they see entries at all: some may only add them. Undefined until the store has answered. */
export const followReading = (scope: Scope, listId: number): Observable<boolean | undefined> =>
  scope.setupObservableValue(
    scope
      .service('TavrikStore')
      .currentUser()
      .setupObservablePermissions({ listId, permissions: ['getListEntries'] }),
  )

/** Where new entries are made in a dialog, a view has nothing to type them in: the button in the bar opens that. */
export function withoutDialogs(
  scope: Scope,
  { rights, list$ }: { rights: EntryRights; list$: Observable<List> },
): EntryRights {
  const creation = scope.service('EntryService')
  const canCreate$ = scope.ComputedObservableValue(
    () => rights.canCreate$.getValue() && !creation.useDialogForCreationOfEntriesInList({ list: list$.getValue() }),
  )
  return { ...rights, canCreate$ }
}
