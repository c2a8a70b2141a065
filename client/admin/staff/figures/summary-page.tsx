import { component, ObservableValue } from '#client/core'
import { Spinner } from '#client/ui'

/** In milliseconds. */
const [pause, afterglow] = [10_000, 500]

/** How many people the platform has. It asks again by itself. */
export const SummaryPage = component('adminSummary', (_, scope) => {
  const http = scope.service('HttpService')
  const userCount$ = ObservableValue<number | undefined>(undefined)
  const summaryIsLoading$ = ObservableValue(false)
  const load = () => {
    summaryIsLoading$.setValue(true)
    http
      .ask('GET admin/summary')
      .then(
        ({ users }) => userCount$.setValue(users),
        // The next try is near, and the last count stands.
        () => {},
      )
      .finally(() => setTimeout(() => summaryIsLoading$.setValue(false), afterglow))
  }
  load()
  scope.every(pause, load)
  return () => (
    <section class="tavrik-staff__summary">
      <span class="tavrik-staff__large-number">{userCount$.getValue()?.toLocaleString('en') ?? '–'}</span>
      <span class="ui-secondary">Users</span>
      <span class="tavrik-staff__busy">{summaryIsLoading$.getValue() && <Spinner />}</span>
    </section>
  )
})
