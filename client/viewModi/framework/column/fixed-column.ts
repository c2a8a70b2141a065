import { type Observable, ObservableValue, type Scope } from '#client/core'
import type { ListEntry } from '#contract/entries'
import type { EntryColumn } from './entry-column'

/** A column of entries that its view holds already. */
export const fixedColumn = (scope: Scope, entries$: Observable<readonly ListEntry[]>): EntryColumn => ({
  entries$: scope.ComputedObservableValue([entries$], entries => ({
    total: entries.length,
    at: (index: number) => entries[index],
    placeOf: (key: string) => entries.findIndex(({ uuid }) => uuid === key),
  })),
  total$: scope.ComputedObservableValue(() => entries$.getValue().length),
  isLoaded$: ObservableValue(true),
  error$: ObservableValue(undefined),
  show() {},
  reload() {},
})
