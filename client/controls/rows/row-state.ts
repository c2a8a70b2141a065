import { type Live, type Observable, ObservableValue, peek, type Scope, type TextKey, text } from '#client/core'
import type { List } from '#contract/lists'
import { hasFormula, isEntryValueReadOnlyForElement } from '#shared/elements/elements'
import { cellContextAround } from '../cell-context'
import { type CellProps, type FieldValue, linksFor, type RowProps, valuesFor } from '../field-view'

/** What every row of the details knows: its value, whether it may change it, and how. */
export function makeRowState(
  { list$, element$, entry$, isReadOnly$, showElementName$, opensPicker$ }: Live<RowProps>,
  scope: Scope,
) {
  const context$ = cellContextAround(scope, list$ as Observable<List>)
  const cell$: Observable<CellProps> = scope.ComputedObservableValue(() => ({
    entry: entry$.getValue(),
    element: element$.getValue(),
    context: context$.getValue(),
  }))
  const readOnly$ = scope.ComputedObservableValue(
    () =>
      Boolean(isReadOnly$.getValue()) ||
      context$.getValue().isReadOnly === true ||
      isEntryValueReadOnlyForElement(element$.getValue()),
  )
  return {
    cell$,
    readOnly$,
    beginsWithPicking(isEmpty: boolean): boolean {
      const wish = peek(opensPicker$)
      return wish === 'always' || (wish === 'whenEmpty' && isEmpty)
    },
    /** Stands in the place of an empty value. It asks nobody to write who may not. */
    emptyText(placeholder: TextKey, whenReadOnly: TextKey = 'DATE_FILTER_OPERATORS.EMPTY'): string {
      if (showElementName$.getValue()) return element$.getValue().name
      return text(readOnly$.getValue() || hasFormula(element$.getValue()) ? whenReadOnly : placeholder)
    },
    /**
     * One change of this field alone. False when it can't be changed, or was not saved. `seen`: the value that it was made
     * from.
     */
    async save(values: FieldValue, seen?: FieldValue): Promise<boolean> {
      const { entry, element, context } = peek(cell$)
      if (peek(readOnly$)) return false
      if (!Object.keys(values).length) return true
      const changes =
        values.references || values.tags
          ? linksFor(entry, element, values)
          : { ...valuesFor(element, values), ...(seen && { seen: valuesFor(element, seen) }) }
      return (await context.save(entry, changes)) !== false
    },
  }
}
/** For values that people choose one after the other. Fast typists name the next one before the last is saved. */
export function followUpdates() {
  const isUpdating$ = ObservableValue(false)
  let latest: Promise<unknown> = Promise.resolve()
  return {
    isUpdating$: isUpdating$.readOnly(),
    /** Saved or not. */
    whenUpdated: () => latest,
    async update(change: Promise<unknown>): Promise<void> {
      isUpdating$.setValue(true)
      latest = Promise.allSettled([change]).then(() => isUpdating$.setValue(false))
      await change
    },
  }
}
