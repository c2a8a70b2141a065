import type { Observable, Scope } from '#client/core'
import { getUniversalDateTime } from '#shared/dates/zones'
import { dateSettingsOf } from './date-settings'

/** A file of its own: time zones are not needed until somebody has signed in. */
export const nowFor = (scope: Scope): Temporal.ZonedDateTime =>
  getUniversalDateTime({ timezone: dateSettingsOf(scope).timezone })()

/**
 * The date that was held last, or the present moment: whoever empties a date to give another one goes on meaning the
 * same time of the day.
 */
export function rememberTime(
  date$: Observable<Temporal.ZonedDateTime | null | undefined>,
  scope: Scope,
): () => Temporal.ZonedDateTime {
  let last: Temporal.ZonedDateTime | undefined
  scope.own(
    date$.stream(date => {
      last = date ?? last
    }),
  )
  return () => last ?? nowFor(scope)
}
