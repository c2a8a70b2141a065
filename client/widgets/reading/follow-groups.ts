/**
 * What a chart or figure shows: counts and sums from the store, which follow what anybody changes. What is on screen
 * stays until the next answer is there.
 */
import { isEqual, throttle } from 'es-toolkit'
import { followNow } from '#client/controls'
import { type Observable, ObservableValue, peek, type Scope } from '#client/core'
import { type Load, load } from '#client/ui'
import { reloadInTurn } from '#client/viewModi/framework'
import type { EntryGroups, GroupSource } from '#contract/entry-groups'
import { dayAt, getZone } from '#shared/dates/zones'

export interface Counted {
  /** What was asked. */
  sources: readonly GroupSource[]
  groups: EntryGroups
  /** They could not be counted, such as without a connection. */
  missingListIds: readonly number[]
}
interface CountedGroups extends Load<Counted> {
  /** Undefined while the answer to another question is shown: read as an answer to this one it would be wrong. */
  answer$: Observable<Counted | undefined>
}

/** In milliseconds. */
const pace = 400
/** The same. A new device has a copy of one list after the other, and each says that there is news. */
const betweenReloads = 3000

/** Null while the sources are not known yet. */
export function followGroups(scope: Scope, sources$: Observable<readonly GroupSource[] | null>): CountedGroups {
  const store = scope.service('TavrikStore')
  const { currentUser$ } = scope.service('AuthenticationService')
  const now$ = followNow(scope)
  const whenKnown = () =>
    new Promise<readonly GroupSource[]>(resolve => {
      scope.own(
        ObservableValue.when(
          sources$,
          sources => sources !== null,
          sources => resolve(sources ?? []),
        ),
      )
    })
  async function count(): Promise<Counted> {
    const sources = peek(sources$) ?? (await whenKnown())
    const groups = sources.length ? await store.globalEntries().loadGroups({ sources: [...sources] }) : {}
    return { sources, groups, missingListIds: sources.flatMap(({ listId }) => (groups[listId] ? [] : listId)) }
  }
  let latest: Promise<unknown> = Promise.resolve()
  const counted = load(scope, () => {
    const counting = count()
    latest = counting
    return counting
  })
  const countAgain = reloadInTurn(scope, counted.reload, () => latest)

  const changes$ = ObservableValue(0)
  const change = () => changes$.setValue(peek(changes$) + 1)
  scope.own(scope.ThrottledObservableValue(changes$, pace).onChange(countAgain))
  const reloadSoon = throttle(change, betweenReloads)
  scope.own(reloadSoon.cancel)

  let following = scope.child('lists')
  let last: readonly GroupSource[] | null = null
  scope.own(
    sources$.stream(sources => {
      if (isEqual(sources, last)) return
      const isFirst = last === null
      const listIds = (all: readonly GroupSource[] | null) => all?.map(({ listId }) => listId)
      if (!isEqual(listIds(sources), listIds(last))) {
        following.end()
        following = scope.child('lists')
        for (const { listId } of sources ?? []) {
          const entries = store.entries({ listId })
          following.own(entries.subscribe(change))
          following.own(entries.onReloadNeeded(reloadSoon))
        }
      }
      last = sources
      if (!isFirst) counted.reload()
    }),
  )
  // "Due today" is about another day after midnight, and "this week" where weeks start on another.
  const days$ = scope.ComputedObservableValue(() => {
    const { timezone, settings } = currentUser$.getValue() ?? {}
    return `${dayAt(getZone(timezone).wallClock(now$.getValue()))} ${settings?.startOfTheWeek}`
  })
  // The server has to know of it by then.
  scope.own(scope.DebouncedObservableValue(days$, pace).onChange(change))
  // A list may be counted once the connection is back.
  scope.own(store.onReconnectSucceeded(change))
  const answer$ = scope.ComputedObservableValue(() => {
    const [state, sources] = [counted.state$.getValue(), sources$.getValue()]
    return state.at === 'loaded' && isEqual(state.value.sources, sources) ? state.value : undefined
  })
  return { ...counted, answer$ }
}
