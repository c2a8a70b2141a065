import { type Observable, type Scope, text } from '#client/core'
import { getZone } from '#shared/dates/zones'
import { greetingAt } from '#shared/formats/greetings'
import { followNow } from './follow-now'

/** "Good morning, Ada", for as long as it is morning. */
export function followGreeting(scope: Scope): Observable<string> {
  const { currentUser$, getTimezone } = scope.service('AuthenticationService')
  const now$ = followNow(scope)
  return scope.ComputedObservableValue(() =>
    text(greetingAt(getZone(getTimezone()).dateTime(now$.getValue()).hour), {
      user: currentUser$.getValue()?.fullname ?? 'Guest',
    }),
  )
}
