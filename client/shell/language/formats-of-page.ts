import type { Needs, Scope } from '#client/core'
import { DateSettingsContext, DecimalFormatContext } from '#client/ui'

declare module '#client/core' {
  interface Services {
    /** The outermost scope, for what stands beside the screens and is to find what the page offers. */
    PageScope: Scope
  }
}

/** Everything inside the scope writes and reads dates and numbers as the person does. */
export function offerFormats(
  scope: Scope,
  { userSettings$, currentUser$ }: Needs<'AuthenticationService'>['AuthenticationService'],
): void {
  const dateSettings$ = scope.DistinctObservableValue(
    [userSettings$, currentUser$],
    ({ dateFormat, timeFormat, startOfTheWeek }, user) => ({
      dateFormat,
      timeFormat,
      startOfTheWeek,
      timezone: user?.timezone,
    }),
  )
  scope.offer(DateSettingsContext, dateSettings$)
  scope.offer(
    DecimalFormatContext,
    scope.ComputedObservableValue([userSettings$], ({ decimalFormat }) => decimalFormat),
  )
}
