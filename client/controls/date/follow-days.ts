import type { Observable, Scope } from '#client/core'
import { dayAt, getZone, type Zone } from '#shared/dates/zones'
import { followNow } from './follow-now'

export interface ReaderDays {
  zone$: Observable<Zone>
  now$: Observable<number>
  /** Days count from 1970. */
  today$: Observable<number>
}

/** Of the user's zone. Today becomes another day at midnight. */
export function followDays(scope: Scope): ReaderDays {
  const { currentUser$ } = scope.service('AuthenticationService')
  const now$ = followNow(scope)
  const zone$ = scope.ComputedObservableValue(() => getZone(currentUser$.getValue()?.timezone))
  const today$ = scope.DistinctObservableValue(() => dayAt(zone$.getValue().wallClock(now$.getValue())))
  return { zone$, now$, today$ }
}
