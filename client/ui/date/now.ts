import type { Scope } from '#client/core'
import { getUniversalDateTime } from '#shared/dates/zones'
import { dateSettingsOf } from './date-settings'

/** A file of its own: time zones are not needed until somebody has signed in. */
export const nowFor = (scope: Scope): Temporal.ZonedDateTime =>
  getUniversalDateTime({ timezone: dateSettingsOf(scope).timezone })()
