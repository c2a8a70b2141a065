import { findChildList, followChildList } from '#client/controls'
import { type Observable, ObservableValue, peek, type Scope } from '#client/core'
import type { List } from '#contract/lists'
import { TavrikError } from '#shared/errors/errors'
import { getReferencedListIdFromElement } from '#shared/expressions/formulas'
import { canReachEntries, type FormControl } from '#shared/forms/controls'
import type { Permission } from '#shared/people/roles'

/**
 * Whether whoever fills this in can neither pick nor add anything: the other list was archived since, or is not open to
 * guests. That must not keep them from sending the rest. `found`: that list, as it is looked up already.
 */
export function followClosed(
  scope: Scope,
  control$: Observable<FormControl>,
  found: Promise<List> | null | undefined,
): Observable<boolean> {
  const store = scope.service('TavrikStore')
  const { element } = peek(control$)
  const listId = element && getReferencedListIdFromElement(element)
  if (!element || !found || listId === undefined) return ObservableValue(false)

  // Whoever belongs to an archived list keeps their role there.
  const isGone$ = ObservableValue(false)
  const take = (finding: Promise<List>) =>
    void finding.then(
      list => isGone$.setValue(Boolean(list.deprecated_at)),
      error => isGone$.setValue(['FORBIDDEN', 'NOT_FOUND'].includes(TavrikError.from(error).key)),
    )
  take(found)
  scope.own(followChildList(scope, element).onChange(() => take(findChildList(scope, element))))

  const follow = (...permissions: Permission[]) =>
    scope.setupObservableValue(store.currentUser().setupObservablePermissions({ listId, permissions }))
  const [picks$, adds$] = [follow('getListEntries'), follow('createListEntries')]
  return scope.ComputedObservableValue(() => {
    const [picks, adds, isGone] = [picks$.getValue(), adds$.getValue(), isGone$.getValue()]
    // Without a connection nobody knows.
    if (!store.isOnline$.getValue()) return false
    if (isGone || picks === undefined || adds === undefined) return isGone
    return !canReachEntries(control$.getValue(), permission => (permission === 'getListEntries' ? picks : adds))
  })
}
