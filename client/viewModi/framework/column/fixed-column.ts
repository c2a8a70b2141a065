import { type Observable, ObservableValue, type Scope } from '#client/core'
import type { ListEntry } from '#contract/entries'
import { rowsOfEntries } from './column-rows'
import type { EntryColumn } from './entry-column'

/** A column of entries that its view holds already. */
export const fixedColumn = (scope: Scope, entries$: Observable<readonly ListEntry[]>): EntryColumn => ({
  entries$: scope.ComputedObservableValue([entries$], rowsOfEntries),
  total$: scope.ComputedObservableValue(() => entries$.getValue().length),
  isLoaded$: ObservableValue(true),
  error$: ObservableValue(undefined),
  show() {},
  reload() {},
})
