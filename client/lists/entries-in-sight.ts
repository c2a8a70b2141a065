/**
 * The entries that a screen shows, in order, while people go on changing them. Where they come from, its owner knows.
 * Always true: what the store tells while a load is under way holds over what that load brings. Whoever edits an entry
 * keeps it, also when somebody else archives it; it leaves when `hold` ends.
 */
import { once } from 'es-toolkit'
import { ObservableValue, type Scope, type Services, type Stop } from '#client/core'
import type { ListEntry } from '#contract/entries'
import type { EntryOrder } from '#shared/sorting/entry-order'
import { type EntryChange, type KeptEntries, keepEntries } from '#shared/sorting/kept-entries'

/** Which entries are shown, and how they are sorted. */
export interface EntryQuestion {
  order: EntryOrder
  isWanted(entry: ListEntry): boolean
}

export type EntriesInSight = ReturnType<typeof entriesInSight>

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

export function entriesInSight(scope: Scope, getQuestion: () => EntryQuestion) {
  const entries$ = ObservableValue<readonly ListEntry[]>([])
  const all = new Map<string, ListEntry>()
  /** By how many editors. */
  const held = new Map<string, number>()
  /** Shown although the filter hides them. */
  const exempt = new Map<string, number>()
  /** Would be gone, were they not held. */
  const gone = new Set<string>()
  let lastLoad = 0
  /** After the beginning of which load each entry last changed or went: what that load brings of it is older. */
  const changed = new Map<string, number>()
  const isUnchangedSince =
    (load: number) =>
    ({ uuid }: ListEntry) =>
      (changed.get(uuid) ?? 0) < load
  const isShownBy = (question: EntryQuestion) => (entry: ListEntry) =>
    held.has(entry.uuid) || exempt.has(entry.uuid) || question.isWanted(entry)
  let view: Arrangement = { question: getQuestion() }
  let isComing = false
  let changing = 0

  function publish(): void {
    if (view.isFiltering) arrange()
    else if (!changing)
      entries$.setValue(view.kept?.slice() ?? Array.from(all.values()).filter(isShownBy(view.question)))
  }
  function arrange(): void {
    const question = getQuestion()
    view = { question, kept: isComing ? undefined : keepEntries(all.values(), question.order, isShownBy(question)) }
    publish()
  }

  /** In short parts: whoever types a search in a long list sees each letter at once. */
  async function filter(): Promise<void> {
    const question = getQuestion()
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

  /** `change` decides whether the entry is shown. */
  function reconsider(uuid: string, change: () => void): void {
    if (view.isFiltering) arrange()
    const { kept } = view
    const length = kept?.length
    const before = all.get(uuid)
    if (before) kept?.change([{ before }])
    change()
    const after = all.get(uuid)
    if (after) kept?.change([{ after }])
    else view.sorted = undefined
    if (!kept || kept.length !== length) publish()
  }
  /** Each call keeps the entry in sight until the function that it returned is called. */
  function keepInSight(reasons: Map<string, number>, uuid: string): Stop {
    reconsider(uuid, () => reasons.set(uuid, (reasons.get(uuid) ?? 0) + 1))
    return once(() =>
      reconsider(uuid, () => {
        const count = (reasons.get(uuid) ?? 1) - 1
        if (count) return void reasons.set(uuid, count)
        reasons.delete(uuid)
        if (reasons === held && gone.delete(uuid)) all.delete(uuid)
      }),
    )
  }
  const add = (load: number, loaded: readonly ListEntry[]) => take(loaded.filter(isUnchangedSince(load)))

  return {
    entries$: entries$.readOnly(),
    /** Those, too, that the question hides; in no order. */
    all: all as ReadonlyMap<string, ListEntry>,
    follow: (list: Pick<ReturnType<Services['TavrikStore']['entries']>, 'subscribe'>): Stop =>
      list.subscribe(event => {
        const coming = [...(event.added ?? []), ...(event.changed ?? [])]
        const leaving = [...(event.removed ?? []), ...(event.deleted ?? [])]
        for (const { uuid } of [...coming, ...leaving]) changed.set(uuid, lastLoad)
        take(coming, leaving)
      }),
    /** Gives the number by which the load says later that these are its entries. Several can be under way. */
    beginLoad: (): number => ++lastLoad,
    countChangesSince: (load: number): number => Array.from(changed.values()).filter(at => at >= load).length,
    /** For a load of all that there is. */
    replace(load: number, loaded: readonly ListEntry[]): void {
      const isUnchanged = isUnchangedSince(load)
      const present = new Set(loaded.map(({ uuid }) => uuid))
      const absent = Array.from(all.values()).filter(({ uuid }) => !present.has(uuid))
      merge(loaded.filter(isUnchanged), absent.filter(isUnchanged))
      arrange()
    },
    add,
    async addPages(load: number, pages: AsyncIterable<readonly ListEntry[]>): Promise<void> {
      isComing = true
      arrange()
      try {
        for await (const page of pages) add(load, page)
      } finally {
        isComing = false
        arrange()
      }
    },
    /** To be called when there is another question. */
    filter,
    /** For whoever edits the entry: it stays until they are done, also when it is archived meanwhile. */
    hold: (uuid: string): Stop => keepInSight(held, uuid),
    /** For an entry that was just made: it stays in sight until it is archived. */
    showDespiteFilter: (uuid: string): Stop => keepInSight(exempt, uuid),
    /** Shows what hundreds of changes make of the entries once all of them are made: each would draw the screen anew. */
    async showTogether<T>(change: () => Promise<T>): Promise<T> {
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
