import { filterAsync, uniqBy } from 'es-toolkit'
import { keepTrying, type Observable, ObservableValue, peek, type Scope, uniqueName } from '#client/core'
import { type Gaps, openUnderNotice, type PartialResult, partialResult } from '#client/ui'
import type { FilterTree, ListEntry } from '#contract/entries'
import { TavrikError } from '#shared/errors/errors'

export interface SearchSource {
  listId: number
  filter: FilterTree | null
  orderBy?: readonly [{ column: string; direction: 'asc' | 'desc' }]
}

export interface EntrySection {
  /** Null before the first answer. */
  entries$: Observable<PartialResult<readonly ListEntry[]> | null>
  loading$: Observable<boolean>
  loadingMore$: Observable<boolean>
  canLoadMore$: Observable<boolean>
  /** The latest words were not searched for. */
  hasFailed$: Observable<boolean>
  loadMore(): Promise<void>
}

/** In milliseconds: typing asks for nothing until it rests. */
export const restOfTyping = 500
const page = 20
/** With more lists the ones that were opened last are searched ahead: reading all of them can take a while. */
const manyLists = 20

const join = (shown: readonly ListEntry[], found: readonly ListEntry[]) =>
  uniqBy([...shown, ...found], ({ uuid }) => uuid)

/** The entries of these lists that hold every word. An answer that came too late changes nothing. */
export function searchEntries(
  scope: Scope,
  {
    query$,
    sources$,
    isShown$,
  }: {
    query$: Observable<string>
    sources$: Observable<readonly SearchSource[]>
    isShown$: Observable<boolean>
  },
): EntrySection {
  const store = scope.service('TavrikStore')
  const { recentLists$ } = scope.service('TavrikRecentListsService')
  const abortKey = uniqueName('tavrikGlobalResourceSearchResults-entries')
  const aheadKey = `${abortKey}-ahead`
  const entries$ = ObservableValue<PartialResult<readonly ListEntry[]> | null>(null)
  const loading$ = ObservableValue(false)
  const loadingMore$ = ObservableValue(false)
  const canLoadMore$ = ObservableValue(false)
  const hasFailed$ = ObservableValue(false)
  /** The words of what is shown. */
  let foundFor = ''
  /** So many of all that there are have come, besides those that were found ahead. */
  let position = 0
  let latest = 0
  let wait = () => {}

  /** One more than the page tells whether there are more. */
  const load = async (skip: number) => {
    const ask = (sources: readonly SearchSource[]) =>
      store.globalEntries().load({ query: peek(query$), sources, limit: page + 1, skip, abortKey } as never)
    const sources = peek(sources$)
    let missing: Gaps['missing'] = []
    const { listEntries } = await ask(sources).catch(async thrown => {
      const error = TavrikError.from(thrown)
      const kept = error.key === 'NOT_AVAILABLE_OFFLINE' ? await findKept(sources) : []
      if (!kept.length) throw error
      missing = sources.flatMap(source => (kept.includes(source) ? [] : { listId: source.listId, error }))
      return ask(kept)
    })
    return { found: listEntries.slice(0, page), hasMore: listEntries.length > page, missing }
  }
  const show = (found: readonly ListEntry[], missing: Gaps['missing'] = []) =>
    entries$.setValue(partialResult(found, { missing, retry: () => search() }))
  /** One list that is too long for this device leaves the others to be searched without a connection. */
  const findKept = (sources: readonly SearchSource[]): Promise<SearchSource[]> =>
    filterAsync(sources, ({ listId }) => store.isListAvailableOffline({ listId }))
  async function searchAhead(query: string): Promise<readonly ListEntry[]> {
    const recent = new Set(peek(recentLists$).map(({ id }) => id))
    const sources = peek(sources$).filter(({ listId, orderBy }) => recent.has(listId) && !orderBy)
    if (!sources.length || peek(sources$).length < manyLists) return []
    const question = { query, sources, limit: page, abortKey: aheadKey }
    return (await store.globalEntries().load(question as never)).listEntries
  }
  async function reload(): Promise<void> {
    const question = ++latest
    const query = peek(query$)
    const isOver = () => question !== latest || scope.isEnded
    let ahead: readonly ListEntry[] | undefined
    const showAhead = (found: readonly ListEntry[]) => {
      if (isOver() || ahead || !found.length) return
      ahead = found
      // Asked anew, since the lists have changed: until the answer comes, all that is shown stays.
      if (query === foundFor) return
      show(found)
      canLoadMore$.setValue(false)
      foundFor = query
    }
    // The whole search tells of a failure.
    searchAhead(query).then(showAhead, () => {})
    let failure: unknown
    const answer = await load(0).catch(error => {
      failure = error
    })
    if (isOver()) return
    // These stay where people see them.
    ahead ??= []
    hasFailed$.setValue(!answer)
    // What was found for other words is no answer to these.
    if (answer || query !== foundFor) {
      show(join(ahead, answer?.found ?? []), answer?.missing)
      position = answer?.found.length ?? 0
      canLoadMore$.setValue(answer?.hasMore ?? false)
      foundFor = query
    }
    loading$.setValue(false)
    if (failure) throw failure
  }
  const search = keepTrying(scope, reload)
  async function loadMore(): Promise<void> {
    if (peek(loadingMore$)) return
    const question = latest
    loadingMore$.setValue(true)
    const shown = openUnderNotice(peek(entries$)) ?? []
    const answer = await load(position).catch(() => undefined)
    loadingMore$.setValue(false)
    if (question !== latest || scope.isEnded) return
    hasFailed$.setValue(!answer)
    if (!answer) return
    show(join(shown, answer.found), answer.missing)
    position += answer.found.length
    canLoadMore$.setValue(answer.hasMore)
  }

  const wanted$ = scope.DistinctObservableValue(() =>
    isShown$.getValue() && query$.getValue() ? { query: query$.getValue(), sources: sources$.getValue() } : null,
  )
  scope.own(
    wanted$.stream(wanted => {
      wait()
      latest++
      if (wanted?.sources.length) {
        loading$.setValue(true)
        wait = scope.after(restOfTyping, search)
        return
      }
      loading$.setValue(false)
      hasFailed$.setValue(false)
      canLoadMore$.setValue(false)
      show([])
    }),
  )
  scope.own(() => {
    for (const key of [abortKey, aheadKey]) void store.abort({ abortKey: key }).catch(() => {})
  })
  return { entries$, loading$, loadingMore$, canLoadMore$, hasFailed$, loadMore }
}
