/** The rows that are rendered, and where all others would be. */
import { type Observable, ObservableValue, type Scope } from '#client/core'
import type { TableController } from '#client/viewModi/table'
import type { ListEntry } from '#contract/entries'

export interface EntryInSight {
  uuid: string
  entry: ListEntry
  index: number
  top: number
  height: number
}

export interface RowsInSight {
  rows$: Observable<readonly EntryInSight[]>
  /** By their uuids, for all entries that have a row. The same map for as long as they keep their order. */
  indexes$: Observable<ReadonlyMap<string, number>>
}

export function followRows(scope: Scope, { rows$: all$, scroller }: TableController): RowsInSight {
  const { firstRenderedRowIndex$, lastRenderedRowIndex$ } = scroller
  let known = new Map<string, EntryInSight>()
  const rows$ = scope.ComputedObservableValue(
    [all$, firstRenderedRowIndex$, lastRenderedRowIndex$],
    (rows, first, last) => {
      const found: EntryInSight[] = []
      for (let index = first; index <= last; index++) {
        const row = rows.at(index)
        if (row?.type !== 'entryRow') continue
        const top = scroller.getOffsetY(index)
        const before = known.get(row.key)
        const isSame = before?.entry === row.entry && before.top === top && before.height === row.height
        found.push(isSame ? before : { uuid: row.key, entry: row.entry, index, top, height: row.height })
      }
      known = new Map(found.map(row => [row.uuid, row]))
      return found
    },
  )

  let uuids: string[] = []
  const indexes$ = ObservableValue<ReadonlyMap<string, number>>(new Map())
  scope.own(
    all$.stream(rows => {
      let count = 0
      let isSame = true
      // Of other rows there are only those at both ends, so the same order gives the same places.
      rows.eachEntry(({ uuid }) => {
        if (isSame && uuids[count] !== uuid) isSame = false
        count++
      })
      if (isSame && count === uuids.length) return
      const next = new Map<string, number>()
      uuids = []
      rows.eachEntry(({ uuid }, index) => {
        next.set(uuid, index)
        uuids.push(uuid)
      })
      indexes$.setValue(next)
    }),
  )
  return { rows$, indexes$ }
}
