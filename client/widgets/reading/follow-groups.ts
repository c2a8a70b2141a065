/**
 * What a chart or figure shows: counts and sums from the store, which follow what anybody changes. What is on screen
 * stays until the next answer is there.
 */
import { isEqual, throttle } from 'es-toolkit'
import { followNow } from '#client/controls'
import { type Observable, ObservableValue, peek, type Scope } from '#client/core'
import { type Gaps, type Load, load, openUnderNotice, type PartialResult, partialResult } from '#client/ui'
import { reloadInTurn } from '#client/viewModi/framework'
import type { EntryGroups, GroupSource } from '#contract/entry-groups'
import { dayAt, getZone } from '#shared/dates/zones'
import { TavrikError } from '#shared/errors/errors'

export interface SourceGroups {
  /** What was asked. */
  sources: readonly GroupSource[]
  groups: EntryGroups
}
/** `<Loaded>` names the lists that could not be counted, and what is drawn inside it may read the answer alone. */
interface CountedGroups extends Load<PartialResult<SourceGroups>> {
  /** Undefined while the answer to another question is shown: read as an answer to this one it would be wrong. */
  answer$: Observable<SourceGroups | undefined>
}
type Sources = PartialResult<readonly GroupSource[]>

/** In milliseconds. */
const pace = 400
/** The same. A new device has a copy of one list after the other, and each says that there is news. */
const betweenReloads = 3000

/** Null while the sources are not known yet. */
export function followGroups(scope: Scope, sources$: Observable<Sources | null>): CountedGroups {
  const store = scope.service('TavrikStore')
  const { currentUser$ } = scope.service('AuthenticationService')
  const now$ = followNow(scope)
  const whenKnown = () =>
    new Promise<Sources>(resolve => {
      scope.own(ObservableValue.when(sources$ as Observable<Sources>, resolve))
    })
  async function count(): Promise<PartialResult<SourceGroups>> {
    const asked = peek(sources$) ?? (await whenKnown())
    const sources = openUnderNotice(asked)
    const [failed] = asked.missing
    // Nothing was counted at all: that is no zero.
    if (failed && !sources.length) throw failed.error
    const groups = sources.length ? await store.globalEntries().loadGroups({ sources: [...sources] }) : {}
    const error = new TavrikError('NOT_AVAILABLE_OFFLINE')
    const uncounted = sources.flatMap(({ listId }) => (groups[listId] ? [] : { listId, error }))
    return partialResult({ sources, groups }, { missing: [...asked.missing, ...uncounted], retry })
  }
  /** What lacks its fields is counted once they are there. */
  function retry(): void {
    const fields = peek(sources$)
    if (fields?.missing.length) fields.retry()
    else counted.reload()
  }
  let latest: Promise<unknown> = Promise.resolve()
  const counted = load(scope, () => {
    const counting = count()
    latest = counting
    return counting
  })
  const countAgain = reloadInTurn(scope, counted.reload, () => latest)

  const change = throttle(countAgain, pace)
  scope.own(change.cancel)
  const reloadSoon = throttle(change, betweenReloads)
  scope.own(reloadSoon.cancel)

  let following = scope.child('lists')
  let last: readonly GroupSource[] | null = null
  let lastMissing: Gaps['missing'] = []
  scope.own(
    sources$.stream(asked => {
      const sources = openUnderNotice(asked)
      const missing = asked?.missing ?? []
      if (isEqual(sources, last) && isEqual(missing, lastMissing)) return
      lastMissing = missing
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
  // "Due today" is about another day after midnight, and "this week" where weeks start on another. In another zone an
  // hour can belong to another day even where today is the same.
  const days$ = scope.ComputedObservableValue(() => {
    const { timezone, settings } = currentUser$.getValue() ?? {}
    return `${dayAt(getZone(timezone).wallClock(now$.getValue()))} ${timezone} ${settings?.startOfTheWeek}`
  })
  // The server has to know of it by then.
  scope.own(scope.DebouncedObservableValue(days$, pace).onChange(change))
  // A list may be counted once the connection is back.
  scope.own(store.onReconnectSucceeded(change))
  const answer$ = scope.ComputedObservableValue(() => {
    const state = counted.state$.getValue()
    const sources = openUnderNotice(sources$.getValue())
    const answer = state.at === 'loaded' ? openUnderNotice(state.value) : undefined
    return isEqual(answer?.sources, sources) ? answer : undefined
  })
  return { ...counted, reload: retry, answer$ }
}
