import { type Observable, ObservableValue, peek, type Scope } from '#client/core'
import { type Load, load } from '#client/ui'
import type { ListEntry } from '#contract/entries'
import type { ListElement } from '#contract/lists'
import { subentryKeysOf } from '#shared/entries/subentry-paths'
import { makeFilterTreeBuilder } from '#shared/filters/filter-tree-builder'

export interface Subtree {
  /** Parents before their children, in the order of the tree. */
  children$: Observable<readonly ListEntry[]>
  loading: Load<true>
}

/** Everything below an entry, kept by what the store tells. */
export function followSubtree(scope: Scope, element: ListElement, entry$: Observable<ListEntry>): Subtree {
  const store = scope.service('TavrikStore')
  const keys = subentryKeysOf(element)
  const { uuid, listId } = peek(entry$)
  const accessor = store.entries({ listId })
  const children$ = ObservableValue<readonly ListEntry[]>([])

  const pathOf = (entry: ListEntry) => entry[keys.path] ?? ''
  const compare = (one: ListEntry, other: ListEntry) => (pathOf(one) < pathOf(other) ? -1 : 1)
  const isBelow = (entry: ListEntry) => !entry.deprecated_at && (entry[keys.parents]?.includes(uuid) ?? false)
  const show = (entries: readonly ListEntry[]) => children$.setValue(entries.filter(isBelow).sort(compare))

  const loading = load(scope, async (): Promise<true> => {
    if (!peek(entry$)[keys.references]?.length) {
      show([])
      return true
    }
    const { subentryTerm, filterTree } = makeFilterTreeBuilder({ listElements: [element] })
    const filter = filterTree({ terms: [subentryTerm({ elementId: element.id, ancestorUuid: uuid })] })
    show(await accessor.loadAll({ filter, orderBy: { elementId: element.id, direction: 'asc' } }))
    return true
  })
  scope.own(accessor.onReloadNeeded(loading.reload))
  scope.own(
    accessor.subscribe(({ added = [], changed = [], removed = [], deleted = [] }) => {
      const told = new Map([...changed, ...added].map(entry => [entry.uuid, entry]))
      for (const entry of [...removed, ...deleted]) told.set(entry.uuid, { ...entry, deprecated_at: 'gone' })
      if (told.size) show([...told.values(), ...peek(children$).filter(entry => !told.has(entry.uuid))])
    }),
  )
  return { children$: children$.readOnly(), loading }
}
