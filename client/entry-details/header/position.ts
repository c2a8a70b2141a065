import { type Observable, ObservableValue, peek, type Scope } from '#client/core'
import type { DetailsState } from '../details-state'

export interface EntryPosition {
  /** From 1. */
  place: number
  count: number
  hasPrevious: boolean
  hasNext: boolean
}

/** Where the entry stands among those on the screen behind. Nothing while another list is open there. */
export function followPosition(scope: Scope, { list$, listEntry$ }: DetailsState): Observable<EntryPosition | null> {
  const collection = scope.service('CollectionService')
  const position$ = ObservableValue<EntryPosition | null>(null)
  const update = () => {
    const entry = peek(listEntry$)
    const isOpen = collection.getList()?.id === peek(list$).id
    const index = isOpen ? collection.indexOfEntry(entry) : -1
    if (index < 0) return position$.setValue(null)
    position$.setValue({
      place: index + 1,
      count: collection.countVisibleEntries(),
      hasPrevious: collection.getPreviousEntry(entry) !== null,
      hasNext: collection.getNextEntry(entry) !== null,
    })
  }
  update()
  scope.own(collection.onVisibleEntriesChanged(update))
  scope.own(collection.onEntryCountsChanged(update))
  return position$.readOnly()
}
