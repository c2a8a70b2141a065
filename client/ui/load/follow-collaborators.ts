import { load, type Observable, ObservableValue, type Scope } from '#client/core'
import type { User } from '#contract/users'

/**
 * Those with whom the user works, but for themselves: all, or so many of them. Those whose answer got lost follow once
 * it can be had.
 */
export function followCollaborators(scope: Scope, { limit }: { limit?: number } = {}): Observable<readonly User[]> {
  const users = scope.service('TavrikStore').users()
  const { state$, reload } = load(scope, () =>
    limit ? users.loadSuggestionsForAssignmentsView({ limit }) : users.loadAllCollaborators(),
  )
  scope.own(users.onReloadNeeded(reload))
  const users$ = ObservableValue<readonly User[]>([])
  scope.own(state$.stream(state => state.at === 'loaded' && users$.setValue(state.value)))
  return users$.readOnly()
}
