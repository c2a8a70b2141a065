import type { Observable, Scope } from '#client/core'

/** The address under which the page shows a blob. The last one ends when the next takes its place, or with the scope. */
export function objectUrl(scope: Scope, blob$: Observable<Blob | undefined>): Observable<string | undefined> {
  let present: string | undefined
  const release = () => {
    if (present) URL.revokeObjectURL(present)
  }
  scope.own(release)
  return scope.ComputedObservableValue([blob$], blob => {
    release()
    present = blob && URL.createObjectURL(blob)
    return present
  })
}
