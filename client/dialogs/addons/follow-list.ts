import { type Observable, peek, type Scope } from '#client/core'
import type { List } from '#contract/lists'

/** The list as it is by now. */
export function followList(scope: Scope, list$: Observable<List>): Observable<List> {
  const given = peek(list$)
  const { allListsById$ } = scope.service('WorkspacesAndListsLiveCache')
  return scope.ComputedObservableValue(() => allListsById$.getValue()[given.id] ?? given)
}
