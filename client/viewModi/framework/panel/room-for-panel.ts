import {
  directive,
  type Observable,
  ObservableValue,
  observeSize,
  type Scope,
  tavrikIsOnMobilePhone,
} from '#client/core'

/** In pixels. In a narrower view little of it would be left beside the panel. */
const minWidthPx = 740

/**
 * Whether a panel may open beside a view unasked. The view alone decides: beside an open entry it is narrow in a wide
 * window, too. `measures` goes to the element that holds both; a phone never has the room.
 */
export function roomForPanel(scope: Scope): { hasRoom$: Observable<boolean>; measures: ReturnType<typeof directive> } {
  const width$ = ObservableValue(0)
  const hasRoom$ = scope.DistinctObservableValue(() => !tavrikIsOnMobilePhone && width$.getValue() >= minWidthPx)
  return { hasRoom$, measures: directive(observeSize({ width$ })) }
}
