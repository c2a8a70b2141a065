import { ifRefused, load, type Observable, ObservableValue, peek, type Scope } from '#client/core'
import type { EntryReference, ListEntry } from '#contract/entries'
import { latest } from '../latest'

export type ReferencedEntry = ListEntry | (EntryReference & { ACCESS_DENIED: true })
export const isReadable = (entry: ReferencedEntry): entry is ListEntry =>
  !('ACCESS_DENIED' in entry && entry.ACCESS_DENIED)

export interface ReferencedEntries {
  entries$: Observable<readonly ReferencedEntry[]>
  /** Until the first of them are there. */
  isLoading$: Observable<boolean>
  hasFailed$: Observable<boolean>
  reload(): void
}

/**
 * The entries of one list with these uuids, in their order, and as they are now. What is there already is not asked for
 * again: a removal or another order costs nothing. Who may not read one sees that it is there.
 */
export function followEntries(
  scope: Scope,
  { listId$, uuids$ }: { listId$: Observable<number | undefined>; uuids$: Observable<readonly string[]> },
): ReferencedEntries {
  const store = scope.service('TavrikStore')
  const entries$ = ObservableValue<readonly ReferencedEntry[]>([])
  const isLoading$ = ObservableValue(true)
  const known = new Map<string, ReferencedEntry>()

  const ask = latest((listId: number, uuids: string[]) =>
    store.entries({ listId }).loadViaUUID({ uuids, allowDeprecated: true }),
  )
  const show = () => entries$.setValue(peek(uuids$).flatMap(uuid => known.get(uuid) ?? []))

  async function update(listId: number | undefined, uuids: readonly string[]): Promise<void> {
    if (listId === undefined) return entries$.setValue([])
    const missing = uuids.filter(uuid => !known.has(uuid))
    if (missing.length) {
      const loaded = await ask(listId, missing)
        .catch(ifRefused([]))
        .catch(error => {
          finish()
          throw error
        })
      if (!loaded) return
      for (const uuid of missing) known.set(uuid, { uuid, listId, ACCESS_DENIED: true })
      for (const entry of loaded) known.set(entry.uuid, entry)
    }
    finish()
  }
  function finish(): void {
    isLoading$.setValue(false)
    show()
  }
  const { failure$, reload } = load(scope, [listId$, uuids$], update)

  scope.follow(listId$, (listId, life) => {
    known.clear()
    if (listId === undefined) return entries$.setValue([])
    life.own(
      store.entries({ listId }).subscribe(({ added = [], changed = [], removed = [] }) => {
        const concerned = [...added, ...changed, ...removed].filter(({ uuid }) => known.has(uuid))
        for (const entry of concerned) known.set(entry.uuid, entry)
        if (concerned.length) show()
      }),
    )
  })
  return {
    entries$: entries$.readOnly(),
    isLoading$: isLoading$.readOnly(),
    hasFailed$: scope.ComputedObservableValue(() => failure$.getValue() !== undefined),
    reload,
  }
}
