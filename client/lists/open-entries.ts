/**
 * The entries of the open list, in order, while people go on changing them. The first ones are there at once; the
 * others of a long list follow page by page, so that the screen can be used meanwhile.
 * Always true: what the store tells while a load is under way holds over what that load brings. Whoever edits an entry
 * keeps it, also when somebody else archives it; it leaves when `hold` ends.
 */
import { once } from 'es-toolkit'
import { afterPaint, type Observable, ObservableValue, peek, type Scope, type Services, type Stop } from '#client/core'
import { type Load, load } from '#client/ui'
import type { ListEntry } from '#contract/entries'
import { firstPageLength, firstPageOf } from '#shared/queries/first-page'
import type { EntryOrder } from '#shared/sorting/entry-order'
import { type EntryChange, type KeptEntries, keepEntries } from '#shared/sorting/kept-entries'
import type { OrderBy } from '#shared/sorting/sorting-handler'
import { isReloadDue, type LoadEvent, type LoadState, nextLoadState } from './entry-load-state'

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

/** The entries on the screen, and the question that they answer. */
interface Arrangement {
  question: EntryQuestion
  /** Absent while pages are coming: sorting each of them into the others would take longer than fetching them. */
  kept?: KeptEntries
  /** All entries in their order, while a filter hides some: the next filter begins here. */
  sorted?: readonly ListEntry[]
  /** The next question is being worked out. Whatever changes makes what was filtered so far useless. */
  isFiltering?: boolean
}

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
  const state$ = ObservableValue<LoadState>({ at: 'unloaded', isOutdated: false })
  const isLoadingMore$ = scope.ComputedObservableValue([state$], ({ at }) => at === 'loadingMore')
  const all = new Map<string, ListEntry>()
  /** By how many editors. */
  const held = new Map<string, number>()
  /** Shown although the filter hides them. */
  const exempt = new Map<string, number>()
  /** Would be gone, were they not held. */
  const gone = new Set<string>()
  /** Changed or gone since the last load began: what that load brings of them is older. */
  const changed = new Set<string>()
  const isUnchanged = ({ uuid }: ListEntry) => !changed.has(uuid)
  const isShownBy = (question: EntryQuestion) => (entry: ListEntry) =>
    held.has(entry.uuid) || exempt.has(entry.uuid) || question.isWanted(entry)
  let view: Arrangement = { question: peek(question$) }

  let changing = 0
  const publish = () => {
    if (view.isFiltering) return arrange()
    if (changing) return
    total$.setValue(all.size)
    entries$.setValue(view.kept?.slice() ?? Array.from(all.values()).filter(isShownBy(view.question)))
  }
  function arrange(): void {
    const question = peek(question$)
    const kept = peek(isLoadingMore$) ? undefined : keepEntries(all.values(), question.order, isShownBy(question))
    view = { question, kept }
    publish()
  }

  /** In short parts: whoever types a search in a long list sees each letter at once. */
  async function filter(question: EntryQuestion): Promise<void> {
    const { kept } = view
    if (question.order !== view.question.order || !kept) return arrange()
    const sorted = view.sorted ?? (kept.length === all.size ? kept.slice() : question.order.sort(all.values()))
    const filtering = { ...view, sorted, isFiltering: true }
    view = filtering
    const isShown = isShownBy(question)
    const shown: ListEntry[] = []
    let began = performance.now()
    for (const [index, entry] of sorted.entries()) {
      if (isShown(entry)) shown.push(entry)
      if (index % checked !== 0 || performance.now() - began < maxBlockingMs) continue
      await new Promise<void>(resolve => scope.after(0, resolve))
      if (view !== filtering) return
      began = performance.now()
    }
    view = { question, kept: keepEntries(shown, question.order, isShown, true), sorted }
    publish()
  }

  /** Changes `all` only: the caller brings the view up to date. */
  function merge(coming: readonly ListEntry[], leaving: readonly ListEntry[]): EntryChange[] {
    const changes: EntryChange[] = []
    const put = (uuid: string, after?: ListEntry) => {
      const before = all.get(uuid)
      if (before || after) changes.push({ before, after })
      gone.delete(uuid)
      if (after) all.set(uuid, after)
      else all.delete(uuid)
    }
    const remove = ({ uuid }: ListEntry) => (held.has(uuid) ? gone.add(uuid) : put(uuid))
    for (const entry of coming) {
      if (entry.deprecated_at) remove(entry)
      else put(entry.uuid, entry)
    }
    leaving.forEach(remove)
    return changes
  }

  function take(coming: readonly ListEntry[], leaving: readonly ListEntry[] = []): void {
    const changes = merge(coming, leaving)
    if (!changes.length) return
    view.sorted = undefined
    view.kept?.change(changes)
    publish()
  }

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
    changed.clear()
    advance('begin')
    try {
      const loaded = isFirst ? await ask(0, firstPageLength) : []
      if (!isFirst) for await (const page of readPages(scope, ask)) loaded.push(...page)
      if (scope.isEnded) return true
      const present = new Set(loaded.map(({ uuid }) => uuid))
      const absent = Array.from(all.values()).filter(({ uuid }) => !present.has(uuid))
      merge(loaded.filter(isUnchanged), absent.filter(isUnchanged))
      arrange()
      if (isFirst && loaded.length === firstPageLength) void loadOthers(ask)
      else advance('complete')
      return true
    } catch (error) {
      advance('failure')
      throw error
    }
  }

  async function loadOthers(ask: Ask): Promise<void> {
    advance('firstPage')
    view.kept = undefined
    // Thousands that come while the first ones are drawn would hold up those.
    await new Promise<void>(resolve => afterPaint(scope, resolve))
    try {
      for await (const page of readPages(scope, ask)) take(page.filter(isUnchanged))
      advance('complete')
    } catch {
      advance('failure')
    }
    arrange()
  }

  const loading = load(scope, loadEntries)
  scope.own(
    accessor.subscribe(event => {
      const coming = [...(event.added ?? []), ...(event.changed ?? [])]
      const leaving = [...(event.removed ?? []), ...(event.deleted ?? [])]
      for (const { uuid } of [...coming, ...leaving]) changed.add(uuid)
      take(coming, leaving)
    }),
  )
  scope.own(onReloadNeeded(() => advance('outdated')))
  scope.own(question$.onChange(question => void filter(question)))

  /** Each call keeps the entry in sight until the function that it returned is called. */
  function keepInSight(reasons: Map<string, number>, others: Map<string, number>, uuid: string): Stop {
    reasons.set(uuid, (reasons.get(uuid) ?? 0) + 1)
    if (view.isFiltering) arrange()
    return once(() => {
      const count = (reasons.get(uuid) ?? 1) - 1
      if (count) return void reasons.set(uuid, count)
      if (view.isFiltering) arrange()
      const entry = all.get(uuid)
      const isGone = reasons === held && gone.delete(uuid)
      const isLeaving = entry && (isGone || !(others.has(uuid) || view.question.isWanted(entry)))
      // Taken out as long as it counts as shown.
      if (isLeaving) view.kept?.change([{ before: entry }])
      reasons.delete(uuid)
      if (isGone) {
        all.delete(uuid)
        view.sorted = undefined
      }
      if (isLeaving) publish()
    })
  }

  return {
    loading,
    entries$: entries$.readOnly(),
    total$: total$.readOnly(),
    isLoadingMore$,
    getAll: () => all.values(),
    find: uuid => all.get(uuid),
    hold: uuid => keepInSight(held, exempt, uuid),
    showDespiteFilter: uuid => keepInSight(exempt, held, uuid),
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
