import { keepTrying, type Observable, ObservableValue, type Scope } from '#client/core'
import type { ListElement } from '#contract/lists'

/** The fields of a list, as they are at any moment; undefined until they are there, and where there is no list. */
export function followElements(
  scope: Scope,
  listId$: Observable<number | null | undefined>,
): Observable<readonly ListElement[] | undefined> {
  const store = scope.service('TavrikStore')
  const elements$ = ObservableValue<readonly ListElement[] | undefined>(undefined)
  let following: Scope | undefined
  const follow = (listId: number | null | undefined) => {
    following?.end()
    elements$.setValue(undefined)
    if (!listId) return
    const own = scope.child('fields')
    following = own
    const { load, subscribe } = store.elements({ listId })
    const take = (elements: readonly ListElement[]) => own.isEnded || elements$.setValue(elements)
    own.own(subscribe(({ elements }) => take(elements)))
    keepTrying(own, () => load().then(take))()
  }
  const followed$ = scope.ComputedObservableValue(() => listId$.getValue())
  scope.own(followed$.stream(follow))
  return elements$.readOnly()
}
