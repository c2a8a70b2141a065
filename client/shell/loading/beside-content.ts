import { afterContent, type Observable, ObservableValue, type Scope } from '#client/core'

/** Whether it is the turn of what stands beside the screen: all areas are there, and the screen shows its content. */
export function followTurnBesideContent(scope: Scope): Observable<boolean> {
  const { isAllThere$ } = scope.service('Areas')
  const isTheirTurn$ = ObservableValue(false)
  scope.own(ObservableValue.when(isAllThere$, () => afterContent(scope, () => isTheirTurn$.setValue(true))))
  return isTheirTurn$.readOnly()
}
