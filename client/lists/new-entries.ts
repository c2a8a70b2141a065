/**
 * The present filter may not let a new entry pass, such as while something is searched for. Whoever made it sees it
 * nonetheless, until they look for something else.
 */
import { isEqual } from 'es-toolkit'
import { type Observable, ObservableValue, peek, type Scope } from '#client/core'

declare module '#client/core' {
  interface ApplicationEvents {
    /** Somebody makes it on this page. The store does not know it yet. */
    'tavrik-new-entry': [uuid: string]
  }
}

/** `filter$`: what a screen leaves out. Answers with the entries that it shows despite of that. */
export function followNewEntries(scope: Scope, filter$: Observable<unknown>): Observable<ReadonlySet<string>> {
  const uuids$ = ObservableValue<ReadonlySet<string>>(new Set())
  scope.own(
    scope.service('ApplicationEventBus').on('tavrik-new-entry', uuid => {
      if (peek(filter$)) uuids$.setValue(new Set([...peek(uuids$), uuid]))
    }),
  )
  scope.own(
    filter$.onChange((filter, before) => {
      if (peek(uuids$).size && !isEqual(filter, before)) uuids$.setValue(new Set())
    }),
  )
  return uuids$.readOnly()
}
