/**
 * The entries of a column of cards, which its host sorts and filters by its question to the store. Only those that
 * somebody looks at are loaded, and they follow what anybody changes.
 */
import { throttle } from 'es-toolkit'
import { type Observable, peek, type Scope } from '#client/core'
import { DataAdapter, type LoadedRows } from '#client/ui'
import type { ListEntry } from '#contract/entries'

export interface EntryPage {
  listEntries: readonly ListEntry[]
  /** Of all entries that belong here. */
  filteredTotal: number
}

export interface EntryColumnSource {
  /** Whose changes concern the column. */
  listIds: readonly number[]
  loadPage(page: { skip: number; limit: number }): Promise<EntryPage>
}

export interface EntryColumn {
  readonly entries$: Observable<LoadedRows<ListEntry>>
  readonly total$: Observable<number>
  readonly isLoaded$: Observable<boolean>
  readonly error$: Observable<unknown>
  show(first: number, last: number): void
  reload(): void
}

/** In milliseconds: changes that come together are answered together. */
const pace = 50

export function openEntryColumn(scope: Scope, source$: Observable<EntryColumnSource>): EntryColumn {
  const { entries } = scope.service('TavrikStore')
  const adapter = DataAdapter<ListEntry>(scope, {
    keyOf: ({ uuid }) => uuid,
    async loadRange({ start: skip, count: limit }) {
      const source = peek(source$)
      const { listEntries, filteredTotal } = await source.loadPage({ skip, limit })
      // Another question was asked meanwhile: what is on its way answers that one.
      if (source !== peek(source$)) adapter.reload()
      return { rows: listEntries, total: filteredTotal }
    },
  })

  const reloadSoon = throttle(adapter.reload, pace)
  scope.own(reloadSoon.cancel)
  scope.follow(source$, ({ listIds }, life) => {
    for (const listId of listIds) {
      life.own(entries({ listId }).subscribe(reloadSoon))
      life.own(entries({ listId }).onReloadNeeded(reloadSoon))
    }
  })
  scope.own(source$.onChange(adapter.reload))
  adapter.show(0, 0)

  return {
    entries$: adapter.rows$,
    total$: scope.ComputedObservableValue(() => adapter.rows$.getValue().total),
    isLoaded$: adapter.isFirstLoadDone$,
    error$: adapter.error$,
    show: adapter.show,
    reload: adapter.reload,
  }
}
