import { throttle } from 'es-toolkit'
import { type Observable, ObservableValue, peek, type Scope } from '#client/core'
import { retryWhenConnected } from '#client/ui'
import { TavrikError } from '#shared/errors/errors'

/** By list: absent while it is being counted, null when that failed. */
export type EntryCounts = ReadonlyMap<number, number | null>

const betweenCountsMs = 1000

/**
 * A list is counted anew when entries come or go. One that failed is asked again with the next change of the lists, and
 * when there is a connection.
 */
export function followEntryCounts(scope: Scope, listIds$: Observable<readonly number[]>): Observable<EntryCounts> {
  const store = scope.service('TavrikStore')
  const counts$ = ObservableValue<EntryCounts>(new Map())
  const asked = new Set<number>()
  const followed = new Set<number>()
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
    counts$.setValue(new Map(peek(counts$)).set(listId, answer?.total ?? peek(counts$).get(listId) ?? null))
  }
  function follow(listId: number): void {
    followed.add(listId)
    const entries = store.entries({ listId })
    const recount = throttle(() => void (scope.isEnded || count(listId)), betweenCountsMs)
    scope.own(entries.subscribe(({ added, removed }) => (added?.length || removed?.length) && recount()))
    scope.own(entries.onReloadNeeded(recount))
  }
  const countNew = (listIds: readonly number[]) => {
    for (const listId of listIds) {
      if (!followed.has(listId)) follow(listId)
      if (!asked.has(listId)) void count(listId)
    }
  }
  scope.own(scope.ThrottledObservableValue(listIds$, 1000).stream(countNew))
  retryWhenConnected(
    scope,
    () => [...failures.values()],
    () => countNew(peek(listIds$)),
  )
  return counts$
}
