/** Values that follow another one at their own pace, so that what is costly does not run at every key press. */
import { type Observable, ObservableValue, peek, type Stop } from './observable'
import type { Scope } from './scope'

/** Takes the source's value once that has rested for the whole wait. */
export function debounced<T>(scope: Scope, source$: Observable<T>, wait: number): Observable<T> {
  const value$ = ObservableValue(peek(source$))
  let giveUp: Stop = () => {}
  const follow = (value: T) => {
    giveUp()
    giveUp = scope.after(wait, () => value$.setValue(value))
  }
  scope.own(source$.onChange(follow))
  return value$.readOnly()
}

/** Takes the first change at once, and of those within the wait only the last, at its end. */
export function throttled<T>(scope: Scope, source$: Observable<T>, wait: number): Observable<T> {
  const value$ = ObservableValue(peek(source$))
  let isResting = false
  let missed: { value: T } | undefined
  const rest = () => {
    isResting = true
    scope.after(wait, () => {
      isResting = false
      if (missed) take(missed.value)
    })
  }
  const take = (value: T) => {
    missed = undefined
    rest()
    value$.setValue(value)
  }
  const follow = (value: T) => {
    if (isResting) missed = { value }
    else take(value)
  }
  scope.own(source$.onChange(follow))
  return value$.readOnly()
}
