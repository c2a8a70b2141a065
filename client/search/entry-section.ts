import { filterAsync, uniqBy } from 'es-toolkit'
import { type Observable, ObservableValue, peek, type Scope } from '#client/core'
import type { FilterTree, ListEntry } from '#contract/entries'
import { TavrikError } from '#shared/errors/errors'

export interface SearchSource {
  listId: number
  filter: FilterTree | null
  orderBy?: readonly [{ column: string; direction: 'asc' | 'desc' }]
}

export interface EntrySection {
  /** Null before the first answer. */
  entries$: Observable<readonly ListEntry[] | null>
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
let count = 0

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
  const abortKey = `tavrikGlobalResourceSearchResults-entries-${++count}`
  const entries$ = ObservableValue<readonly ListEntry[] | null>(null)
  const [loading$, loadingMore$, canLoadMore$] = [
    ObservableValue(false),
    ObservableValue(false),
    ObservableValue(false),
  ]
  const hasFailed$ = ObservableValue(false)
  /** The words of what is shown. */
  let foundFor = ''
  let latest = 0
  let wait = () => {}

  /** One more than the page tells whether there are more. */
  const load = async (skip: number) => {
    const ask = (sources: readonly SearchSource[]) =>
      store.globalEntries().load({ query: peek(query$), sources, limit: page + 1, skip, abortKey } as never)
    const sources = peek(sources$)
    const { listEntries } = await ask(sources).catch(async error => {
      const kept = TavrikError.from(error).key === 'NOT_AVAILABLE_OFFLINE' ? await findKept(sources) : []
      if (!kept.length) throw error
      return ask(kept)
    })
    return { found: listEntries.slice(0, page), hasMore: listEntries.length > page }
  }
  /** One list that is too long for this device leaves the others to be searched without a connection. */
  const findKept = (sources: readonly SearchSource[]): Promise<SearchSource[]> =>
    filterAsync(sources, ({ listId }) => store.isListAvailableOffline({ listId }))
  async function reload(): Promise<void> {
    const question = ++latest
    const query = peek(query$)
    const answer = await load(0).catch(() => undefined)
    if (question !== latest || scope.isEnded) return
    hasFailed$.setValue(!answer)
    // What was found for other words is no answer to these.
    if (answer || query !== foundFor) {
      entries$.setValue(answer?.found ?? [])
      canLoadMore$.setValue(answer?.hasMore ?? false)
      foundFor = query
    }
    loading$.setValue(false)
  }
  async function loadMore(): Promise<void> {
    if (peek(loadingMore$)) return
    const question = latest
    loadingMore$.setValue(true)
    const shown = peek(entries$) ?? []
    const answer = await load(shown.length).catch(() => undefined)
    loadingMore$.setValue(false)
    if (!answer || question !== latest || scope.isEnded) return
    entries$.setValue(uniqBy([...shown, ...answer.found], ({ uuid }) => uuid))
    canLoadMore$.setValue(answer.hasMore)
  }

  const wanted$ = scope.ComputedObservableValue(
    () =>
      isShown$.getValue() && query$.getValue() ? { query: query$.getValue(), sources: sources$.getValue() } : null,
    { distinctUntilChanged: true },
  )
  scope.own(
    wanted$.stream(wanted => {
      wait()
      latest++
      if (wanted?.sources.length) {
        loading$.setValue(true)
        wait = scope.after(restOfTyping, () => void reload())
        return
      }
      loading$.setValue(false)
      hasFailed$.setValue(false)
      canLoadMore$.setValue(false)
      entries$.setValue([])
    }),
  )
  scope.own(() => void store.abort({ abortKey }).catch(() => {}))
  return { entries$, loading$, loadingMore$, canLoadMore$, hasFailed$, loadMore }
}
