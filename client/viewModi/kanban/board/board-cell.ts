/**
 * The entries of one cell of a board: loaded when somebody looks at them, and put in their places as they change. It is
 * a column of cards for whoever renders it.
 */
import { isEqual } from 'es-toolkit'
import { keepTrying, type Observable, ObservableValue, peek, type Scope } from '#client/core'
import type { EntryColumn } from '#client/viewModi/framework'
import type { ListEntry } from '#contract/entries'
import type { EntryOrder } from '#shared/sorting/entry-order'
import type { Track } from './combinations'
import {
  noEntries,
  type SparseEntries,
  withEntry,
  withLoaded,
  without,
  withTotal,
  withUncounted,
} from './sparse-entries'

interface CellInputs {
  column: Track
  section: Track
  order$: Observable<EntryOrder>
  /** New ones that the filter leaves out. They are shown none the less. */
  uncounted$: Observable<readonly ListEntry[]>
  /** In their order. */
  loadEntries(range: { skip: number; limit: number }): Promise<readonly ListEntry[]>
  /** What is not sent yet may have taken some elsewhere. */
  belongs(entry: ListEntry): boolean
  onLoaded(entries: readonly ListEntry[]): void
  /** Beside the first entries it holds those now that somebody has scrolled to. */
  onGrown(): void
  /** The cell has more or fewer entries than was counted. */
  onDoubt(): void
}

/** So many are loaded at a time, some of them above the first that is missing: people scroll both ways. */
const pageLength = 50
const above = 10

export type BoardCell = ReturnType<typeof makeBoardCell>

export function makeBoardCell(scope: Scope, inputs: CellInputs) {
  const { column, section, order$, uncounted$, loadEntries, belongs, onLoaded, onGrown, onDoubt } = inputs
  /** As the server counts them. */
  const entries$ = ObservableValue<SparseEntries>(noEntries())
  const shown$ = scope.ComputedObservableValue([entries$, uncounted$], (entries, uncounted) =>
    withUncounted(entries, uncounted, peek(order$)),
  )
  const error$ = ObservableValue<unknown>(undefined)
  let inSight = { first: 0, last: -1 }
  let isForPrint = false
  let isRunning = false
  /** What is loaded no longer holds: it stays on show until it is loaded anew. */
  let isOutdated = false
  /** Counts changes: an answer from before one does not fit any more. */
  let version = 0

  const set = (entries: SparseEntries) => {
    if (entries === peek(entries$)) return
    version++
    entries$.setValue(entries)
  }

  /** Records that stayed as they were stay the same, so that their cards are not rendered again. */
  function keepKnown(entries: readonly ListEntry[]): readonly ListEntry[] {
    const known = new Map(
      peek(entries$).stretches.flatMap(stretch => stretch.entries.map(entry => [entry.uuid, entry] as const)),
    )
    return entries.map(entry => (isEqual(known.get(entry.uuid), entry) ? (known.get(entry.uuid) as ListEntry) : entry))
  }

  function findMissing(): { skip: number; limit: number } | undefined {
    const held = peek(entries$)
    const last = Math.min(inSight.last, held.total - 1)
    let first = Math.max(0, Math.min(inSight.first, last))
    while (!isOutdated && first <= last && held.at(first)) first++
    if (first <= last) return { skip: Math.max(0, first - above), limit: pageLength }
    let skip = 0
    while (isForPrint && skip < held.total && held.at(skip)) skip++
    isForPrint &&= skip < held.total
    return isForPrint ? { skip, limit: Math.max(pageLength, held.total - skip) } : undefined
  }

  const begin = keepTrying(scope, async () => {
    isRunning = true
    try {
      for (let range = findMissing(); range; range = findMissing()) {
        const asked = version
        const loaded = await loadEntries(range)
        if (scope.isEnded) return
        if (version === asked) take(range, loaded)
      }
    } catch (error) {
      if (!scope.isEnded) error$.setValue(error)
      throw error
    } finally {
      isRunning = false
    }
  })
  const run = () => isRunning || scope.isEnded || begin()
  function take({ skip, limit }: { skip: number; limit: number }, loaded: readonly ListEntry[]): void {
    const held = peek(entries$)
    const entries = keepKnown(loaded.filter(belongs))
    const total = loaded.length < limit ? skip + entries.length : held.total - (loaded.length - entries.length)
    const known = isOutdated ? noEntries(total) : held
    isOutdated = false
    set(withLoaded(known, { start: skip, entries }, total))
    onLoaded(entries)
    onGrown()
    error$.setValue(undefined)
    if (total !== held.total) onDoubt()
  }
  function reload(): void {
    isOutdated = true
    error$.setValue(undefined)
    void run()
  }

  return {
    column,
    section,
    entries$: shown$ as Observable<SparseEntries>,
    total$: scope.ComputedObservableValue(() => shown$.getValue().total),
    isLoaded$: ObservableValue(true),
    error$: error$.readOnly(),
    show(first: number, last: number): void {
      inSight = { first, last }
      // What failed is tried again when somebody asks for it.
      if (peek(error$) === undefined) void run()
    },
    reload,
    /** Also those that nobody has scrolled to. */
    loadForPrint(): void {
      isForPrint = true
      if (peek(error$) === undefined) void run()
    },
    /** All entries at these places, both included. */
    async loadBetween(first: number, last: number): Promise<readonly ListEntry[]> {
      const shown = peek(shown$)
      const places = Array.from({ length: last - first + 1 }, (_, index) => shown.at(first + index))
      if (places.every(entry => entry !== undefined)) return places as ListEntry[]
      const loaded = await loadEntries({ skip: first, limit: last - first + 1 })
      return [...loaded, ...peek(uncounted$).slice(0, Math.max(0, last + 1 - peek(entries$).total))]
    },

    /** The first entries of the cell, as they came with the whole board. */
    fill(loaded: readonly ListEntry[], total: number): void {
      const entries = keepKnown(loaded)
      error$.setValue(undefined)
      if (inSight.first < entries.length || total <= entries.length) {
        isOutdated = false
        set(withLoaded(noEntries(total), { start: 0, entries }, total))
        onLoaded(entries)
      } else {
        // Somebody looks at later ones. These stay in sight until they are loaded anew.
        set(withTotal(peek(entries$), total).entries)
        isOutdated = true
      }
      void run()
    },
    /** Answers whether it now has one more. */
    put(entry: ListEntry, { order, isNew }: { order: EntryOrder; isNew: boolean }): boolean {
      const after = withEntry(peek(entries$), entry, { order, isNew })
      if (after) set(after)
      if (after) onLoaded([entry])
      return after !== undefined
    },
    /** It was here before, perhaps at another place. */
    change(entry: ListEntry, order: EntryOrder): void {
      const held = peek(entries$)
      const rest = without(held, entry.uuid)
      if (rest !== held) set(withEntry(rest, entry, { order, isNew: true }) ?? rest)
    },
    remove: (uuid: string): void => set(without(peek(entries$), uuid)),
    count(total: number): void {
      const { entries, isSound } = withTotal(peek(entries$), total)
      set(entries)
      if (!isSound) isOutdated = true
      void run()
    },
  } satisfies EntryColumn & Record<string, unknown>
}
