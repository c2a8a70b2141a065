/**
 * The entries of the open list, in order, while people go on changing them. The first ones are there at once; the
 * others of a long list follow page by page, so that the screen can be used meanwhile.
 * Always true: what the store tells while a load is under way holds over what that load brings. Whoever edits an entry
 * keeps it, also when somebody else archives it; it leaves when `hold` ends.
 */
import { type Observable, ObservableValue, peek, type Scope, type Services, type Stop } from '#client/core'
import { type Load, load } from '#client/ui'
import type { ListEntry } from '#contract/entries'
import { firstPageLength, firstPageOf } from '#shared/queries/first-page'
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
  /** Those that pass the filter, for a view that has others of them beside `entries$`, or entries that don't pass. */
  matching$?: Observable<readonly ListEntry[]>
  /** Those that a filter hides, too. */
  total$: Observable<number>
  isLoadingMore$: Observable<boolean>
  /** Those, too, that the filter hides; in no order. */
  getAll(): Iterable<ListEntry>
  find(uuid: string): ListEntry | undefined
  /** For whoever edits the entry: it stays until they are done, also when it is archived meanwhile. */
  hold(uuid: string): Stop
  /** For an entry that was just made: it stays in sight until it is archived. */
  showDespiteFilter(uuid: string): Stop
  /** Shows what hundreds of changes make of the entries once all of them are made: each would draw the screen anew. */
  showTogether<T>(change: () => Promise<T>): Promise<T>
}

const pageLength = 5000
/** Each page begins among the last entries of the one before: when entries go meanwhile, the others move up. */
const overlap = 50
/** In milliseconds, for each part of a filter; the clock is read after so many entries. */
const maxBlockingMs = 8
const checked = 200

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
  question$: Observable<EntryQuestion>,
  onReloadNeeded: (reload: () => void) => Stop = store.entries({ listId }).onReloadNeeded,
): OpenEntries {
  const accessor = store.entries({ listId })
  const entries$ = ObservableValue<readonly ListEntry[]>([])
  const total$ = ObservableValue(0)
  const isLoadingMore$ = ObservableValue(false)
  let all = new Map<string, ListEntry>()
  /** By how many editors. */
  const held = new Map<string, number>()
  /** Shown although the filter hides them. */
  const exempt = new Set<string>()
  /** Would be gone, were they not held. */
  const gone = new Set<string>()
  /** The one that is answered on the screen. */
  let answered = peek(question$)
  let kept = keepEntries([], answered.order)
  /** All entries in their order, while a filter hides some: the next filter begins here. */
  let sorted: ListEntry[] | undefined
  let filtering: Scope | undefined
  let isFirst = true
  /** What was told since the running load began, absent ones having gone. Itself absent while none runs. */
  let told: Map<string, ListEntry | undefined> | undefined
  let isReloadDue = false

  /** The pages of a load come in order. Sorting each of them into the others would take longer than fetching them. */
  let changing = 0
  const publish = () => {
    if (changing) return
    total$.setValue(all.size)
    entries$.setValue(peek(isLoadingMore$) ? Array.from(all.values()).filter(isShown) : kept.slice())
  }
  const isShown = (entry: ListEntry) => held.has(entry.uuid) || exempt.has(entry.uuid) || answered.isWanted(entry)
  function arrange(): void {
    filtering?.end()
    sorted = undefined
    answered = peek(question$)
    kept = keepEntries(all.values(), answered.order, isShown)
    publish()
  }

  /** Then whatever changes makes what was filtered so far useless. */
  const isFiltering = () => filtering !== undefined && !filtering.isEnded
  /** In short parts: whoever types a search in a long list sees each letter at once. */
  async function filter(question: EntryQuestion): Promise<void> {
    if (question.order !== answered.order || peek(isLoadingMore$)) {
      arrange()
      return
    }
    filtering?.end()
    const life = scope.child('filtering')
    filtering = life
    sorted ??= kept.length === all.size ? kept.slice() : question.order.sort(all.values())
    const entries = sorted
    const shown: ListEntry[] = []
    let began = performance.now()
    for (const [index, entry] of entries.entries()) {
      if (held.has(entry.uuid) || exempt.has(entry.uuid) || question.isWanted(entry)) shown.push(entry)
      if (index % checked !== 0 || performance.now() - began < maxBlockingMs) continue
      await new Promise<void>(resolve => life.after(0, resolve))
      if (life.isEnded) return
      began = performance.now()
    }
    life.end()
    answered = question
    kept = keepEntries(shown, question.order, isShown, true)
    publish()
  }

  function take(coming: readonly ListEntry[], leaving: readonly ListEntry[] = []): void {
    const changes: EntryChange[] = []
    const change = (uuid: string, after?: ListEntry) => {
      const before = all.get(uuid)
      if (before || after) changes.push({ before, after })
      gone.delete(uuid)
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
    sorted = undefined
    if (isFiltering()) {
      arrange()
      return
    }
    if (!peek(isLoadingMore$)) kept.change(changes)
    publish()
  }

  function hear(coming: readonly ListEntry[], leaving: readonly ListEntry[]): void {
    for (const entry of coming) told?.set(entry.uuid, entry)
    for (const { uuid } of leaving) told?.set(uuid, undefined)
    take(coming, leaving)
  }

  function replaceAll(loaded: readonly ListEntry[]): void {
    const former = all
    all = new Map()
    const put = (uuid: string, entry: ListEntry | undefined) =>
      entry && !entry.deprecated_at ? all.set(uuid, entry) : all.delete(uuid)
    for (const entry of loaded) put(entry.uuid, entry)
    for (const [uuid, entry] of told ?? []) put(uuid, entry)
    gone.clear()
    for (const uuid of held.keys()) {
      const entry = former.get(uuid)
      if (!entry || all.has(uuid)) continue
      all.set(uuid, entry)
      gone.add(uuid)
    }
    arrange()
  }

  /** The first page, or all of them: then what is on the screen stays until all of the new state is there. */
  async function loadEntries(): Promise<true> {
    const { orderBy } = firstPageOf(peek(question$).orderBy)
    const ask = (skip: number, limit: number) => accessor.load({ orderBy, skip, limit })
    let others: Promise<void> | undefined
    told = new Map()
    isReloadDue = false
    try {
      const loaded = isFirst ? await ask(0, firstPageLength) : []
      if (!isFirst) for await (const page of readPages(scope, ask)) loaded.push(...page)
      if (scope.isEnded) return true
      replaceAll(loaded)
      if (isFirst && loaded.length === firstPageLength) others = loadOthers(ask)
      isFirst = false
      return true
    } finally {
      if (others) void others.then(endLoad)
      else endLoad()
    }
  }

  async function loadOthers(ask: Ask): Promise<void> {
    isLoadingMore$.setValue(true)
    try {
      for await (const page of readPages(scope, ask)) take(page.filter(({ uuid }) => !told?.has(uuid)))
    } catch {
      // A part must not pass for the whole: when it fails again, people read so.
      isReloadDue = true
    }
    isLoadingMore$.setValue(false)
    arrange()
  }

  function endLoad(): void {
    told = undefined
    // What has come is shown first.
    if (isReloadDue && !scope.isEnded) scope.after(0, reload)
  }
  /** One load after the other: the pages that one brings into the store can be told as too many changes, too. */
  function reload(): void {
    if (told) isReloadDue = true
    else loading.reload()
  }

  const loading = load(scope, loadEntries)
  scope.own(
    accessor.subscribe(({ added = [], changed = [], removed = [], deleted = [] }) =>
      hear([...added, ...changed], [...removed, ...deleted]),
    ),
  )
  scope.own(onReloadNeeded(reload))
  scope.own(question$.onChange(question => void filter(question)))

  return {
    loading,
    entries$: entries$.readOnly(),
    total$: total$.readOnly(),
    isLoadingMore$: isLoadingMore$.readOnly(),
    getAll: () => all.values(),
    find: uuid => all.get(uuid),
    hold(uuid) {
      held.set(uuid, (held.get(uuid) ?? 0) + 1)
      if (isFiltering()) arrange()
      let isHolding = true
      return () => {
        if (!isHolding) return
        isHolding = false
        const others = (held.get(uuid) ?? 1) - 1
        if (others) {
          held.set(uuid, others)
          return
        }
        if (isFiltering()) arrange()
        const entry = all.get(uuid)
        const isGone = gone.delete(uuid)
        const isLeaving = entry && (isGone || !(exempt.has(uuid) || answered.isWanted(entry)))
        // Taken out as long as it counts as shown.
        if (isLeaving) kept.change([{ before: entry }])
        held.delete(uuid)
        if (isGone) all.delete(uuid)
        if (isLeaving) publish()
      }
    },
    showDespiteFilter(uuid) {
      exempt.add(uuid)
      if (isFiltering()) arrange()
      return () => {
        if (!exempt.has(uuid)) return
        if (isFiltering()) arrange()
        const entry = all.get(uuid)
        const isLeaving = entry && !held.has(uuid) && !answered.isWanted(entry)
        if (isLeaving) kept.change([{ before: entry }])
        exempt.delete(uuid)
        if (isLeaving) publish()
      }
    },
    async showTogether(change) {
      changing++
      try {
        return await change()
      } finally {
        changing--
        publish()
      }
    },
  }
}
