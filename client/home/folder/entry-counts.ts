import { type Observable, ObservableValue, peek, type Scope } from '#client/core'
import { retryWhenConnected } from '#client/ui'
import { TavrikError } from '#shared/errors/errors'

/** By list: absent while it is being counted, null when that failed. */
export type EntryCounts = ReadonlyMap<number, number | null>

/**
 * Each list is counted once. One that failed is asked again with the next change of the lists, and when there is a
 * connection.
 */
export function followEntryCounts(scope: Scope, listIds$: Observable<readonly number[]>): Observable<EntryCounts> {
  const store = scope.service('TavrikStore')
  const counts$ = ObservableValue<EntryCounts>(new Map())
  const asked = new Set<number>()
  const failures = new Map<number, TavrikError>()

  async function count(listId: number): Promise<void> {
    asked.add(listId)
    failures.delete(listId)
    const answer = await store
      .entries({ listId })
      .count({})
      .catch(error => {
        asked.delete(listId)
        failures.set(listId, TavrikError.from(error))
      })
    counts$.setValue(new Map(peek(counts$)).set(listId, answer?.total ?? null))
  }
  const countNew = (listIds: readonly number[]) => {
    for (const listId of listIds) if (!asked.has(listId)) void count(listId)
  }
  scope.own(scope.ThrottledObservableValue(listIds$, 1000).stream(countNew))
  retryWhenConnected(
    scope,
    () => [...failures.values()],
    () => countNew(peek(listIds$)),
  )
  return counts$
}
