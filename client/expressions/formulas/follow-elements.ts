import { keepTrying, type Observable, ObservableValue, type Scope } from '#client/core'
import type { ListElement } from '#contract/lists'

/** The fields of a list, as they are at any moment; undefined until they are there, and where there is no list. */
export function followElements(
  scope: Scope,
  listId$: Observable<number | null | undefined>,
): Observable<readonly ListElement[] | undefined> {
  const store = scope.service('TavrikStore')
  const elements$ = ObservableValue<readonly ListElement[] | undefined>(undefined)
  const followed$ = scope.ComputedObservableValue(() => listId$.getValue())
  scope.follow(followed$, (listId, life) => {
    elements$.setValue(undefined)
    if (!listId) return
    const { load, subscribe } = store.elements({ listId })
    const take = (elements: readonly ListElement[]) => life.isEnded || elements$.setValue(elements)
    life.own(subscribe(({ elements }) => take(elements)))
    keepTrying(life, () => load().then(take))()
  })
  return elements$.readOnly()
}
