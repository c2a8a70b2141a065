import { throttle } from 'es-toolkit'
import { keepTrying, type Observable, ObservableValue, peek, type Scope } from '#client/core'

/** By list: absent while it is being counted, null when that failed. */
export type EntryCounts = ReadonlyMap<number, number | null>

const betweenCountsMs = 1000

/** A list is counted anew when entries come or go. */
export function followEntryCounts(scope: Scope, listIds$: Observable<readonly number[]>): Observable<EntryCounts> {
  const store = scope.service('TavrikStore')
  const counts$ = ObservableValue<EntryCounts>(new Map())
  const followed = new Set<number>()
  const keep = (listId: number, count: number | null) => counts$.setValue(new Map(peek(counts$)).set(listId, count))

  function follow(listId: number): void {
    followed.add(listId)
    const entries = store.entries({ listId })
    const count = keepTrying(scope, async () => {
      const { total } = await entries.count({}).catch(error => {
        keep(listId, peek(counts$).get(listId) ?? null)
        throw error
      })
      keep(listId, total)
    })
    const recount = throttle(count, betweenCountsMs)
    scope.own(entries.subscribe(({ added, removed }) => (added?.length || removed?.length) && recount()))
    scope.own(entries.onReloadNeeded(recount))
    count()
  }
  const followNew = (listIds: readonly number[]) => {
    for (const listId of listIds) if (!followed.has(listId)) follow(listId)
  }
  scope.own(scope.ThrottledObservableValue(listIds$, 1000).stream(followNew))
  return counts$
}
