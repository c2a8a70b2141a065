/**
 * The entries of many lists in one order, each list through its own filter. They come in pages of thousands, and follow
 * what anybody changes without being loaded again.
 * Always true: what the store tells while a page is under way holds over that page. Whoever edits an entry keeps it in
 * sight, also when it no longer belongs here.
 */
import { filterAsync, keyBy, pick, throttle } from 'es-toolkit'
import { followNow } from '#client/controls'
import { type Observable, ObservableValue, peek, type Scope, type Stop } from '#client/core'
import {
  type Gaps,
  type Load,
  type Loading,
  load,
  openUnderNotice,
  type PartialResult,
  partialResult,
} from '#client/ui'
import { reloadInTurn, whenAnswered } from '#client/viewModi/framework'
import type { FilterTree, ListEntry } from '#contract/entries'
import type { ListSource } from '#contract/global-entries'
import type { TagAssignment } from '#contract/tags'
import { dayAt, getZone } from '#shared/dates/zones'
import { TavrikError } from '#shared/errors/errors'
import { compileFilter } from '#shared/filters/filter-entries'
import { compileOrderForSources } from '#shared/sorting/entry-order'
import { type EntryChange, keepEntries } from '#shared/sorting/kept-entries'
import type { OrderBy } from '#shared/sorting/sorting-handler'
import type { FieldsByListId } from './fields-of-lists'

export interface EntrySource extends ListSource {
  filter: FilterTree
  orderBy: OrderBy
}
export interface SourcesQuestion {
  /** In the order of the lists. */
  sources: readonly EntrySource[]
  listElementsByListId: FieldsByListId
  /** Only filters that ask for the user's tags need them. */
  userTagAssignments?: readonly TagAssignment[]
}

export interface LoadedSources {
  /** Names the lists that are missing from all that stands here. */
  loading: Load<PartialResult<true>>
  entries$: Observable<readonly ListEntry[]>
  /** Of all that belong here, loaded or not. */
  total$: Observable<number>
  /** The last one of the pages that have come. */
  lastLoaded$: Observable<ListEntry | undefined>
  hasMore$: Observable<boolean>
  /** Why the next page did not come. */
  moreError$: Observable<TavrikError | null>
  loadMore(): Promise<void>
  /** Rejects when a page can't be loaded. */
  loadAll(): Promise<void>
  /** For what shows all at once: fetches the rest after each load. `loading` names the lists when that fails. */
  keepWhole(): void
  /** For whoever edits the entry. */
  hold(uuid: string): Stop
}

const maxPageLength = 5000
/** In milliseconds. A new device has a copy of one list after the other, and each says that there is news. */
const betweenReloads = 3000

/** While the question is null, it is not known yet. */
export function openEntriesOfSources(
  scope: Scope,
  question$: Observable<PartialResult<SourcesQuestion> | null>,
  pageLength: number = maxPageLength,
): LoadedSources {
  const store = scope.service('TavrikStore')
  const { currentUser$ } = scope.service('AuthenticationService')
  const now$ = followNow(scope)
  /** What filters and orders depend on. Other settings change with every click. */
  const reader$ = scope.ComputedObservableValue(
    () => {
      const user = currentUser$.getValue()
      if (!user) return null
      const { id, timezone, settings } = user
      return { id, timezone, settings: pick(settings ?? {}, ['language', 'startOfTheWeek']) }
    },
    { distinctUntilChanged: true },
  )
  const today$ = scope.ComputedObservableValue(
    () => dayAt(getZone(reader$.getValue()?.timezone).wallClock(now$.getValue())),
    { distinctUntilChanged: true },
  )

  function compile({ sources, listElementsByListId, userTagAssignments }: SourcesQuestion) {
    const currentUser = reader$.getValue()
    const tests = new Map(
      sources.map(({ listId, filter }) => {
        const listElementsByUuid = keyBy(listElementsByListId[listId] ?? [], ({ uuid }) => uuid)
        return [listId, compileFilter(filter, { listElementsByUuid, currentUser, userTagAssignments })]
      }),
    )
    return {
      sources,
      order: compileOrderForSources({ sources, listElementsByListId, currentUser }),
      isWanted: (entry: ListEntry) => !entry.deprecated_at && tests.get(entry.listId)?.(entry) === true,
    }
  }
  type Asked = ReturnType<typeof compile> & { gaps?: Gaps }
  const asked$ = scope.ComputedObservableValue((): Asked | null => {
    const question = question$.getValue()
    today$.getValue()
    return question && { ...compile(openUnderNotice(question)), gaps: question }
  })

  const entries$ = ObservableValue<readonly ListEntry[]>([])
  const total$ = ObservableValue(0)
  const hasMore$ = ObservableValue(false)
  const lastLoaded$ = ObservableValue<ListEntry | undefined>(undefined)
  const moreError$ = ObservableValue<TavrikError | null>(null)
  /** Of those that were asked for: not on this device, and there is no connection. */
  let absent: Gaps['missing'] = []
  let answered: Asked = compile({ sources: [], listElementsByListId: {} })
  let all = new Map<string, ListEntry>()
  /** By how many editors. */
  const held = new Map<string, number>()
  const isShown = (entry: ListEntry) => held.has(entry.uuid) || answered.isWanted(entry)
  let kept = keepEntries([], answered.order)
  /** For each running load: what was told since it began, absent ones having gone. */
  const running = new Set<Map<string, ListEntry | undefined>>()
  /** Up to where the pages have come, and how many entries may have moved across that place since. */
  let [position, moved] = [0, 0]

  const publish = () => entries$.setValue(kept.slice())

  function take(coming: readonly ListEntry[], leaving: readonly ListEntry[] = []): void {
    const changes: EntryChange[] = []
    for (const entry of coming) {
      const before = all.get(entry.uuid)
      const after = isShown(entry) ? entry : undefined
      if (!before && !after) continue
      changes.push({ before, after })
      if (after) all.set(entry.uuid, after)
      else all.delete(entry.uuid)
    }
    for (const { uuid } of leaving) {
      const before = all.get(uuid)
      if (!before || held.has(uuid)) continue
      changes.push({ before })
      all.delete(uuid)
    }
    if (!changes.length) return
    kept.change(changes)
    publish()
  }

  function hear(coming: readonly ListEntry[], leaving: readonly ListEntry[]): void {
    for (const told of running) {
      for (const entry of coming) told.set(entry.uuid, entry)
      for (const { uuid } of leaving) told.set(uuid, undefined)
    }
    const before = all.size
    take(coming, leaving)
    moved += coming.length + leaving.length
    total$.setValue(Math.max(all.size, peek(total$) + all.size - before))
  }

  async function ask({ sources }: Asked, skip: number, limit: number) {
    const { load } = store.globalEntries()
    absent = []
    try {
      return await load({ sources: [...sources], skip, limit })
    } catch (thrown) {
      const error = TavrikError.from(thrown)
      if (error.key !== 'NOT_AVAILABLE_OFFLINE') throw error
      const here = await filterAsync(sources, ({ listId }) => store.isListAvailableOffline({ listId }))
      if (!here.length) throw error
      const found = await load({ sources: here, skip, limit })
      absent = sources.flatMap(source => (here.includes(source) ? [] : { listId: source.listId, error }))
      return found
    }
  }

  function describe({ gaps }: Asked): PartialResult<true> {
    const isAbsent = absent.length > 0
    return partialResult<true>(true, {
      missing: [...(gaps?.missing ?? []), ...absent],
      retry() {
        if (gaps?.missing.length) gaps.retry()
        if (isAbsent) loading.reload()
      },
    })
  }
  let loadingMore: Promise<void> | undefined
  let lastQuestion = 0
  async function loadAnew(): Promise<PartialResult<true>> {
    const question = ++lastQuestion
    const asked = await new Promise<Asked>(resolve =>
      scope.own(ObservableValue.when(asked$ as Observable<Asked>, resolve)),
    )
    // The first question is a change, too, which has begun a load of its own.
    if (question !== lastQuestion) return describe(asked)
    // A page that is on its way belongs to what is loaded anew.
    if (asked === answered) await loadingMore
    const told = new Map<string, ListEntry | undefined>()
    // Whoever has scrolled down stays there.
    const limit = Math.min(maxPageLength, Math.max(pageLength, position))
    running.add(told)
    try {
      const [failed] = asked.sources.length ? [] : (asked.gaps?.missing ?? [])
      if (failed) throw failed.error
      const { listEntries, filteredTotal } = asked.sources.length
        ? await ask(asked, 0, limit)
        : { listEntries: [], filteredTotal: 0 }
      // It was asked anew meanwhile, and the answer is on its way.
      if (question !== lastQuestion || asked !== peek(asked$) || scope.isEnded) return describe(asked)
      answered = asked
      const former = all
      all = new Map(listEntries.map(entry => [entry.uuid, entry]))
      for (const [uuid, entry] of told) entry && asked.isWanted(entry) ? all.set(uuid, entry) : all.delete(uuid)
      for (const uuid of held.keys()) {
        const entry = all.get(uuid) ?? former.get(uuid)
        if (entry) all.set(uuid, entry)
      }
      kept = keepEntries(all.values(), asked.order, isShown)
      ;[position, moved] = [listEntries.length, told.size]
      lastLoaded$.setValue(listEntries.at(-1))
      hasMore$.setValue(listEntries.length === limit)
      total$.setValue(Math.max(filteredTotal, all.size))
      moreError$.setValue(null)
      publish()
      return describe(asked)
    } finally {
      running.delete(told)
    }
  }
  async function loadPage(): Promise<void> {
    const asked = answered
    const skip = Math.max(0, position - moved)
    try {
      const { listEntries, filteredTotal } = await ask(asked, skip, pageLength)
      if (asked !== answered || scope.isEnded) return
      ;[position, moved] = [skip + listEntries.length, 0]
      lastLoaded$.setValue(listEntries.at(-1))
      hasMore$.setValue(listEntries.length === pageLength)
      take(listEntries.filter(({ uuid }) => !all.has(uuid)))
      total$.setValue(Math.max(filteredTotal, all.size))
      moreError$.setValue(null)
      if (absent.length) loading.setValue(describe(asked))
    } catch (error) {
      moreError$.setValue(TavrikError.from(error))
    }
  }
  let latest: Promise<unknown> = Promise.resolve()
  /** A load that runs decides where the next page begins. */
  async function loadMore(): Promise<void> {
    if (!peek(hasMore$)) return
    await whenAnswered(() => latest)
    if (!peek(hasMore$) || scope.isEnded) return
    loadingMore ??= loadPage().finally(() => (loadingMore = undefined))
    await loadingMore
  }

  const loading = load(scope, () => {
    const loaded = loadAnew()
    latest = loaded
    return loaded
  })
  // What a load brings into the store can be told as too many changes, too.
  const reload = reloadInTurn(scope, loading.reload, () => latest)
  const reloadSoon = throttle(reload, betweenReloads)
  scope.own(reloadSoon.cancel)
  scope.own(asked$.onChange(() => loading.reload()))
  const listIds$ = scope.ComputedObservableValue(() => asked$.getValue()?.sources.map(({ listId }) => listId) ?? [], {
    distinctUntilChanged: true,
  })
  let following = scope.child('lists')
  scope.own(
    listIds$.stream(listIds => {
      following.end()
      following = scope.child('lists')
      for (const listId of listIds) {
        const entries = store.entries({ listId })
        following.own(
          entries.subscribe(({ added = [], changed = [], removed = [], deleted = [] }) =>
            hear([...added, ...changed], [...removed, ...deleted]),
          ),
        )
        following.own(entries.onReloadNeeded(reloadSoon))
      }
    }),
  )
  async function loadAll(): Promise<void> {
    while (peek(hasMore$) && !scope.isEnded) {
      await loadMore()
      const error = peek(moreError$)
      if (error) throw error
    }
  }
  let partOfWhole: PartialResult<true> | undefined
  async function loadRest(): Promise<void> {
    try {
      await loadAll()
      if (partOfWhole) loading.setValue(describe(answered))
      partOfWhole = undefined
    } catch (thrown) {
      const error = TavrikError.from(thrown)
      const missing = answered.sources.map(({ listId }) => ({ listId, error }))
      partOfWhole = partialResult<true>(true, { missing, retry: () => void loadRest() })
      loading.setValue(partOfWhole)
    }
  }
  function keepWhole(): void {
    const fetchRest = (hasMore: boolean, state: Loading<PartialResult<true>>) =>
      hasMore && state.at === 'loaded' && state.value !== partOfWhole && void loadRest()
    scope.own(ObservableValue.stream([hasMore$, loading.state$], fetchRest))
  }
  return {
    loading,
    entries$,
    total$,
    lastLoaded$,
    hasMore$,
    moreError$,
    loadMore,
    loadAll,
    keepWhole,
    hold(uuid) {
      held.set(uuid, (held.get(uuid) ?? 0) + 1)
      let isHolding = true
      return () => {
        if (!isHolding) return
        isHolding = false
        const others = (held.get(uuid) ?? 1) - 1
        if (others) {
          held.set(uuid, others)
          return
        }
        const entry = all.get(uuid)
        const isLeaving = entry && !answered.isWanted(entry)
        // Taken out as long as it counts as shown.
        if (isLeaving) kept.change([{ before: entry }])
        held.delete(uuid)
        if (!isLeaving) return
        all.delete(uuid)
        total$.setValue(Math.max(all.size, peek(total$) - 1))
        publish()
      }
    },
  }
}
