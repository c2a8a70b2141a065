/** All entries of one of a notebook's lists, while people go on changing them. */

import { type Observable, ObservableValue, peek, type Scope } from '#client/core'
import { openElements, openEntries } from '#client/lists'
import { type Load, load } from '#client/ui'
import type { ListEntry } from '#contract/entries'
import type { List, ListElement } from '#contract/lists'
import type { EntryOrder } from '#shared/sorting/entry-order'
import { compareHeld } from '#shared/sorting/held-order'

export interface OpenNotebookList {
  list: List
  elements$: Observable<readonly ListElement[]>
  /** None until all are there. */
  entries$: Observable<readonly ListEntry[]>
  loading: Load<true>
}

const makeOrder = (compareFirst: (entry: ListEntry, other: ListEntry) => number): EntryOrder => {
  const compare = (entry: ListEntry, other: ListEntry) => compareFirst(entry, other) || compareHeld(entry, other)
  return {
    compare,
    sort: entries => Array.from(entries).sort(compare),
    findPlace(sorted, entry) {
      let [from, to] = [0, sorted.length]
      while (from < to) {
        const middle = (from + to) >> 1
        if (compare(entry, sorted[middle] as ListEntry) > 0) from = middle + 1
        else to = middle
      }
      return from
    },
  }
}

interface Question {
  /** What decides before the age of the entries. Made anew when the fields change. */
  makeCompare?(elements: readonly ListElement[]): (entry: ListEntry, other: ListEntry) => number
}

export function openNotebookList(scope: Scope, list: List, { makeCompare }: Question = {}): OpenNotebookList {
  const store = scope.service('TavrikStore')
  const listId = list.id
  const elements$ = ObservableValue<readonly ListElement[]>([])
  const entries$ = ObservableValue<readonly ListEntry[]>([])
  let attempt = scope.child('notebook list')

  async function open(): Promise<true> {
    attempt.end()
    const life = scope.child('notebook list')
    attempt = life
    const present$ = openElements(life, store, listId, await store.elements({ listId }).load())
    const question$ = life.ComputedObservableValue([present$], elements => ({
      orderBy: null,
      order: makeOrder(makeCompare?.(elements) ?? (() => 0)),
      isWanted: () => true,
    }))
    const opened = openEntries(life, store, listId, question$)
    await new Promise<void>((resolve, reject) => {
      const settle = () => {
        const state = peek(opened.loading.state$)
        if (state.at === 'failed') reject(state.error)
        else if (state.at === 'loaded' && !peek(opened.isLoadingMore$)) resolve()
      }
      life.own(ObservableValue.stream([opened.loading.state$, opened.isLoadingMore$], settle))
      life.own(resolve)
    })
    life.own(present$.stream(elements => elements$.setValue(elements)))
    life.own(opened.entries$.stream(entries => entries$.setValue(entries)))
    return true
  }
  return { list, elements$: elements$.readOnly(), entries$: entries$.readOnly(), loading: load(scope, open) }
}
