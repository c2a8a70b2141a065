import { isEqual } from 'es-toolkit'
import { type Observable, ObservableValue, peek, type Scope, type Services } from '#client/core'
import type { ListElement } from '#contract/lists'

/** The fields of the open list while people change them. `initial` were loaded before the screen was there. */
export function openElements(
  scope: Scope,
  store: Pick<Services['TavrikStore'], 'elements'>,
  listId: number,
  initial: readonly ListElement[],
): Observable<readonly ListElement[]> {
  const accessor = store.elements({ listId })
  const elements$ = ObservableValue(initial)
  const show = (elements: readonly ListElement[]) => isEqual(elements, peek(elements$)) || elements$.setValue(elements)
  scope.own(accessor.subscribe(({ elements }) => show(elements)))
  // They may have changed since. If not, the page still has the answer.
  accessor.load().then(show, () => {})
  return elements$.readOnly()
}
