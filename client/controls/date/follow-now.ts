import { type Observable, ObservableValue, type Scope, type Stop } from '#client/core'

const minute = 60_000

/** Keeps the present time in an observable, renewed on every full interval since the epoch. */
export const setupNowObservableValue =
  (interval = minute) =>
  (now$: Pick<ObservableValue<number>, 'setValue'>): Stop => {
    let timer: ReturnType<typeof setTimeout>
    const tick = () => {
      const now = Date.now()
      now$.setValue(now)
      timer = setTimeout(tick, interval - (now % interval))
    }
    tick()
    return () => clearTimeout(timer)
  }

export function followNow(scope: Scope, interval?: number): Observable<number> {
  const now$ = ObservableValue(Date.now())
  scope.own(setupNowObservableValue(interval)(now$))
  return now$.readOnly()
}
