/**
 * The entries of the open list, in order, while people go on changing them. The first ones are there at once; the others of a
 * long list follow page by page, so that the screen can be used meanwhile.
 * Always true: whoever edits an entry keeps it, also when somebody else archives it; it leaves when `hold` ends.
 */
import { type Observable, ObservableValue, peek, type Scope, type Services, type Stop } from '#client/core'
import { type Load, load } from '#client/ui'
import type { ListEntry } from '#contract/entries'
import type { EntryOrder } from '#shared/sorting/entry-order'
import { type EntryChange, keepEntries } from '#shared/sorting/kept-entries'
import type { OrderBy } from '#shared/sorting/sorting-handler'

/** Which entries are shown, and how they are sorted. */
export interface EntryQuestion {
  orderBy: OrderBy
  /** The same order, for what is sorted here. */
  order: EntryOrder
  isWanted(entry: ListEntry): boolean
}

export interface OpenEntries {
  /** Whether the first of them are there. */
  loading: Load<true>
  entries$: Observable<readonly ListEntry[]>
  /** Those that a filter hides, too. */
  total$: Observable<number>
  isLoadingMore$: Observable<boolean>
  find(uuid: string): ListEntry | undefined
  hold(uuid: string): Stop
}

const firstPage = 100
const pageLength = 5000

export function openEntries(scope: Scope, store: Pick<Services['TavrikStore'], 'entries'>, listId: number, question$: Observable<EntryQuestion>): OpenEntries {
  const accessor = store.entries({ listId })
  const entries$ = ObservableValue<readonly ListEntry[]>([])
  const total$ = ObservableValue(0)
  const isLoadingMore$ = ObservableValue(false)
  let all = new Map<string, ListEntry>()
  const held = new Set<string>()
  /** Would be gone, were they not held. */
  const gone = new Set<string>()
  let kept = keepEntries([], peek(question$).order)
  let latest = 0
  let isFirst = true

  /** The pages of a load come in order. Sorting each of them into the others would take longer than fetching them. */
  const publish = () => {
    total$.setValue(all.size)
    entries$.setValue(peek(isLoadingMore$) ? Array.from(all.values()).filter(isShown) : kept.slice())
  }
  const isShown = (entry: ListEntry) => held.has(entry.uuid) || peek(question$).isWanted(entry)
  function arrange(): void {
    kept = keepEntries(all.values(), peek(question$).order, isShown)
    publish()
  }

  function take(coming: readonly ListEntry[], leaving: readonly ListEntry[] = []): void {
    const changes: EntryChange[] = []
    const change = (uuid: string, after?: ListEntry) => {
      const before = all.get(uuid)
      if (before || after) changes.push({ before, after })
      if (after) all.set(uuid, after)
      else all.delete(uuid)
    }
    const remove = ({ uuid }: ListEntry) => (held.has(uuid) ? gone.add(uuid) : change(uuid))
    for (const entry of coming) {
      if (entry.deprecated_at) remove(entry)
      else change(entry.uuid, entry)
    }
    leaving.forEach(remove)
    if (!changes.length) return
    if (!peek(isLoadingMore$)) kept.change(changes)
    publish()
  }

  async function loadEntries(): Promise<true> {
    const question = ++latest
    const isOutdated = () => question !== latest || scope.isEnded
    const ask = (skip: number, limit: number) => accessor.load({ orderBy: peek(question$).orderBy as object | null, skip, limit })
    /** Page after page. False when meanwhile somebody has asked anew. */
    async function loadAll(found: (page: readonly ListEntry[]) => void): Promise<boolean> {
      for (let skip = 0; ; skip += pageLength) {
        const page = await ask(skip, pageLength)
        if (isOutdated()) return false
        found(page)
        if (page.length < pageLength) return true
      }
    }
    async function loadOthers(): Promise<void> {
      isLoadingMore$.setValue(true)
      const isComplete = await loadAll(take).finally(() => !isOutdated() && isLoadingMore$.setValue(false))
      if (isComplete) arrange()
    }

    if (isFirst) {
      const first = await ask(0, firstPage)
      if (isOutdated()) return true
      isFirst = false
      all = new Map(first.map(entry => [entry.uuid, entry]))
      arrange()
      if (first.length === firstPage) loadOthers().catch(error => console.error('Not all entries could be loaded', error))
      return true
    }
    // What is on the screen stays until all of the new state is there.
    const fresh = new Map<string, ListEntry>()
    const note = (page: readonly ListEntry[]) => {
      for (const entry of page) fresh.set(entry.uuid, entry)
    }
    if (await loadAll(note)) {
      all = fresh
      arrange()
    }
    return true
  }

  const loading = load(scope, loadEntries)
  scope.own(accessor.subscribe(({ added = [], changed = [], removed = [] }) => take([...added, ...changed], removed)))
  // Pages that this very load brings into the store are told as such a change, too.
  scope.own(accessor.onReloadNeeded(() => !peek(isLoadingMore$) && peek(loading.state$).at !== 'loading' && loading.reload()))
  scope.own(question$.onChange(arrange))

  return {
    loading,
    entries$: entries$.readOnly(),
    total$: total$.readOnly(),
    isLoadingMore$: isLoadingMore$.readOnly(),
    find: uuid => all.get(uuid),
    hold(uuid) {
      held.add(uuid)
      return () => {
        const entry = all.get(uuid)
        const isLeaving = entry && (gone.delete(uuid) || !peek(question$).isWanted(entry))
        // Taken out as long as it counts as shown.
        if (isLeaving) kept.change([{ before: entry }])
        held.delete(uuid)
        if (entry && isLeaving && peek(question$).isWanted(entry)) all.delete(uuid)
        if (isLeaving) publish()
      }
    },
  }
}
