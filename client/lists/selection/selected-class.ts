/** Marks page elements of what is selected: `ref={selectedEntryClass(scope, 'card--selected', { listId$, uuid$ })}`. */
import { directive, type Observable, type Scope } from '#client/core'

interface Marked {
  listId$: Observable<number>
  /** Of the entry or the field. */
  uuid$: Observable<string | undefined>
}

const markWhile = (className: string, isSelected$: Observable<boolean>) =>
  directive((element: HTMLElement) =>
    isSelected$.stream(isSelected => void element.classList.toggle(className, isSelected)),
  )

export function selectedEntryClass(scope: Scope, className: string, { listId$, uuid$ }: Marked) {
  const { isListEntrySelected } = scope.service('CollectionServiceSelectedEntries')
  const isSelected$ = scope.ComputedObservableValue(() => {
    const listEntryUuid = uuid$.getValue()
    return listEntryUuid !== undefined && isListEntrySelected({ listId: listId$.getValue(), listEntryUuid })
  })
  return markWhile(className, isSelected$)
}

export function selectedElementClass(scope: Scope, className: string, { listId$, uuid$ }: Marked) {
  const { isListElementSelected } = scope.service('CollectionServiceSelectedEntries')
  const isSelected$ = scope.ComputedObservableValue(() => {
    const listElementUuid = uuid$.getValue()
    return listElementUuid !== undefined && isListElementSelected({ listId: listId$.getValue(), listElementUuid })
  })
  return markWhile(className, isSelected$)
}
