/**
 * The entries of the open list. The first ones are there at once; the others of a long list follow page by page, so that
 * the screen can be used meanwhile.
 */
import { afterPaint, type Observable, ObservableValue, peek, type Scope, type Services, type Stop } from '#client/core'
import { type Load, load } from '#client/ui'
import type { ListEntry } from '#contract/entries'
import { firstPageLength, firstPageOf } from '#shared/queries/first-page'
import type { OrderBy } from '#shared/sorting/sorting-handler'
import { type EntriesInSight, type EntryQuestion, entriesInSight } from './entries-in-sight'
import { isReloadDue, type LoadEvent, type LoadState, nextLoadState } from './entry-load-state'

export interface ListQuestion extends EntryQuestion {
  /** The same order, for who sorts elsewhere. */
  orderBy: OrderBy
}

export interface OpenEntries extends Pick<EntriesInSight, 'entries$' | 'hold' | 'showDespiteFilter' | 'showTogether'> {
  /** Whether the first of them are there. */
  loading: Load<true>
  /** Those that pass the filter, for a view that has others of them beside `entries$`, or entries that don't pass. */
  matching$?: Observable<readonly ListEntry[]>
  /** Those that a filter hides, too. */
  total$: Observable<number>
  isLoadingMore$: Observable<boolean>
  /** Those, too, that the filter hides; in no order. */
  getAll(): Iterable<ListEntry>
  find(uuid: string): ListEntry | undefined
}

const pageLength = 5000
/** Each page begins among the last entries of the one before: when entries go meanwhile, the others move up. */
const overlap = 50

type Ask = (skip: number, limit: number) => Promise<ListEntry[]>

/** Page after page, and none is left out between two of them. The next one is on its way while one is worked on. */
async function* readPages(scope: Scope, ask: Ask): AsyncIterable<ListEntry[]> {
  const seen = new Set<string | undefined>()
  const step = pageLength - overlap
  let skip = 0
  let next = ask(skip, pageLength)
  for (;;) {
    const page = await next
    if (scope.isEnded) return
    const isGap = skip > 0 && !seen.has(page[0]?.uuid)
    const isLast = !isGap && page.length < pageLength
    if (!isLast) {
      skip = isGap ? Math.max(0, skip - step) : skip + step
      next = ask(skip, pageLength)
      // Whoever waits for it hears of a failure.
      next.catch(() => {})
    }
    if (isGap) continue
    for (const { uuid } of page) seen.add(uuid)
    yield page
    if (isLast) return
  }
}

/** `onReloadNeeded`: for a screen that decides itself when too much has changed to name it. */
export function openEntries(
  scope: Scope,
  store: Pick<Services['TavrikStore'], 'entries'>,
  listId: number,
  question$: Observable<ListQuestion>,
  onReloadNeeded: (reload: () => void) => Stop = store.entries({ listId }).onReloadNeeded,
): OpenEntries {
  const accessor = store.entries({ listId })
  const inSight = entriesInSight(scope, () => peek(question$))
  const { entries$, all, hold, showDespiteFilter, showTogether } = inSight
  const state$ = ObservableValue<LoadState>({ at: 'unloaded', isOutdated: false })

  function advance(event: LoadEvent): void {
    state$.setValue(nextLoadState(peek(state$), event))
    // What has come is shown first.
    if (isReloadDue(peek(state$))) scope.after(0, () => isReloadDue(peek(state$)) && loading.reload())
  }

  /** The first page, or all of them: then what is on the screen stays until all of the new state is there. */
  async function loadEntries(): Promise<true> {
    const { orderBy } = firstPageOf(peek(question$).orderBy)
    const ask = (skip: number, limit: number) => accessor.load({ orderBy, skip, limit })
    const isFirst = peek(state$).at === 'unloaded'
    const number = inSight.beginLoad()
    advance('begin')
    try {
      const loaded = isFirst ? await ask(0, firstPageLength) : []
      if (!isFirst) for await (const page of readPages(scope, ask)) loaded.push(...page)
      if (scope.isEnded) return true
      inSight.replace(number, loaded)
      if (isFirst && loaded.length === firstPageLength) void loadOthers(number, ask)
      else advance('complete')
      return true
    } catch (error) {
      advance('failure')
      throw error
    }
  }

  async function loadOthers(number: number, ask: Ask): Promise<void> {
    advance('firstPage')
    // Thousands that come while the first ones are drawn would hold up those.
    await new Promise<void>(resolve => afterPaint(scope, resolve))
    try {
      await inSight.addPages(number, readPages(scope, ask))
      advance('complete')
    } catch {
      advance('failure')
    }
  }

  const loading = load(scope, loadEntries)
  scope.own(inSight.follow(accessor))
  scope.own(onReloadNeeded(() => advance('outdated')))
  scope.own(question$.onChange(() => void inSight.filter()))

  return {
    loading,
    entries$,
    total$: scope.ComputedObservableValue([entries$], () => all.size),
    isLoadingMore$: scope.ComputedObservableValue([state$], ({ at }) => at === 'loadingMore'),
    getAll: () => all.values(),
    find: uuid => all.get(uuid),
    hold,
    showDespiteFilter,
    showTogether,
  }
}
