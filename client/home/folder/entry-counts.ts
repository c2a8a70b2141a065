import { type Observable, ObservableValue, peek, type Scope } from '#client/core'

/** By list: absent while it is being counted, null when that failed. */
export type EntryCounts = ReadonlyMap<number, number | null>

/**
 * Each list is counted once. One that failed is asked again with the next change of the lists, and when the connection
 * is back.
 */
export function followEntryCounts(scope: Scope, listIds$: Observable<readonly number[]>): Observable<EntryCounts> {
  const store = scope.service('TavrikStore')
  const counts$ = ObservableValue<EntryCounts>(new Map())
  const asked = new Set<number>()

  async function count(listId: number): Promise<void> {
    asked.add(listId)
    const answer = await store
      .entries({ listId })
      .count({})
      .catch(() => void asked.delete(listId))
    counts$.setValue(new Map(peek(counts$)).set(listId, answer?.total ?? null))
  }
  const countNew = (listIds: readonly number[]) => {
    for (const listId of listIds) if (!asked.has(listId)) void count(listId)
  }
  scope.own(ObservableValue.stream([scope.ThrottledObservableValue(listIds$, 1000), store.isOnline$], countNew))
  return counts$
}
