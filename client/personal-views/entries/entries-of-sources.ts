/**
 * The entries of many lists in one order, each list through its own filter. They come in pages of thousands, and follow
 * what anybody changes without being loaded again.
 */
import { filterAsync, keyBy, pick, throttle } from 'es-toolkit'
import { followDays } from '#client/controls'
import { batch, type Observable, ObservableValue, peek, type Scope, type Stop } from '#client/core'
import { entriesInSight } from '#client/lists'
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
import type { EntriesOfSources, ListSource } from '#contract/global-entries'
import type { TagAssignment } from '#contract/tags'
import { TavrikError } from '#shared/errors/errors'
import type { FilterContext } from '#shared/filters/context'
import { compileFilter } from '#shared/filters/filter-entries'
import { compileOrderForSources } from '#shared/sorting/entry-order'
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

/** Whether an entry passes the filter of its list. */
export function compileFilters(
  { sources, listElementsByListId, userTagAssignments }: SourcesQuestion,
  currentUser: FilterContext['currentUser'],
): (entry: ListEntry) => boolean {
  const tests = new Map(
    sources.map(({ listId, filter }) => {
      const listElementsByUuid = keyBy(listElementsByListId[listId] ?? [], ({ uuid }) => uuid)
      return [listId, compileFilter(filter, { listElementsByUuid, currentUser, userTagAssignments })]
    }),
  )
  return entry => tests.get(entry.listId)?.(entry) === true
}

const maxPageLength = 5000
/** Each page begins among the last entries of the one before: when entries go while it is on its way, the others move up. */
const overlap = 50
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
  const { today$ } = followDays(scope)
  /** What filters and orders depend on. Other settings change with every click. */
  const reader$ = scope.DistinctObservableValue(() => {
    const user = currentUser$.getValue()
    if (!user) return null
    const { id, timezone, settings } = user
    return { id, timezone, settings: pick(settings ?? {}, ['language', 'startOfTheWeek']) }
  })
  function compile(question: SourcesQuestion) {
    const currentUser = reader$.getValue()
    return {
      sources: question.sources,
      order: compileOrderForSources({ ...question, currentUser }),
      isWanted: compileFilters(question, currentUser),
    }
  }
  type Asked = ReturnType<typeof compile> & { gaps?: Gaps }
  const asked$ = scope.ComputedObservableValue((): Asked | null => {
    const question = question$.getValue()
    today$.getValue()
    return question && { ...compile(openUnderNotice(question)), gaps: question }
  })

  const hasMore$ = ObservableValue(false)
  const lastLoaded$ = ObservableValue<ListEntry | undefined>(undefined)
  const moreError$ = ObservableValue<TavrikError | null>(null)
  /** Of those that were asked for: not on this device, and there is no connection. */
  let absent: Gaps['missing'] = []
  let answered: Asked = compile({ sources: [], listElementsByListId: {} })
  const inSight = entriesInSight(scope, () => answered)
  /** What changes elsewhere in the lists is no news here. */
  const entries$ = scope.DistinctObservableValue([inSight.entries$], entries => entries)
  /** How many are still to come. */
  const rest$ = ObservableValue(0)
  /** Up to where the pages have come, and the last load that brought one. */
  let [position, lastLoad] = [0, 0]

  interface Part {
    load: number
    skip: number
    limit: number
  }
  function show(
    { listEntries, filteredTotal }: EntriesOfSources,
    { load, skip, limit }: Part,
    put: typeof inSight.add,
  ): void {
    ;[position, lastLoad] = [skip + listEntries.length, load]
    batch(() => {
      put(load, listEntries)
      lastLoaded$.setValue(listEntries.at(-1))
      hasMore$.setValue(listEntries.length === limit)
      rest$.setValue(Math.max(0, filteredTotal - peek(entries$).length))
      moreError$.setValue(null)
    })
  }

  async function ask({ sources }: Asked, { skip, limit }: Part) {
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
    // Whoever has scrolled down stays there.
    const limit = Math.min(maxPageLength, Math.max(pageLength, position))
    const part = { load: inSight.beginLoad(), skip: 0, limit }
    const [failed] = asked.sources.length ? [] : (asked.gaps?.missing ?? [])
    if (failed) throw failed.error
    const found = asked.sources.length ? await ask(asked, part) : { listEntries: [], filteredTotal: 0 }
    // It was asked anew meanwhile, and the answer is on its way.
    if (question !== lastQuestion || asked !== peek(asked$) || scope.isEnded) return describe(asked)
    answered = asked
    show(found, part, inSight.replace)
    return describe(asked)
  }
  async function loadPage(): Promise<void> {
    const asked = answered
    // As many may have moved across that place.
    const skip = Math.max(0, position - inSight.countChangesSince(lastLoad) - overlap)
    const limit = Math.min(maxPageLength, position - skip + pageLength)
    const part = { load: inSight.beginLoad(), skip, limit }
    try {
      const found = await ask(asked, part)
      if (asked !== answered || scope.isEnded) return
      show(found, part, inSight.add)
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
  const listIds$ = scope.DistinctObservableValue(() => asked$.getValue()?.sources.map(({ listId }) => listId) ?? [])
  scope.follow(listIds$, (listIds, life) => {
    for (const listId of listIds) {
      const entries = store.entries({ listId })
      life.own(inSight.follow(entries))
      life.own(entries.onReloadNeeded(reloadSoon))
    }
  })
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
    total$: scope.ComputedObservableValue([entries$, rest$], ({ length }, rest) => length + rest),
    lastLoaded$,
    hasMore$,
    moreError$,
    loadMore,
    loadAll,
    keepWhole,
    hold: inSight.hold,
  }
}
