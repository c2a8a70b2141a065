import type { Scope } from '#client/core'
import { ignoreCancel } from '#client/core'
import type { EntryReference, ListEntry } from '#contract/entries'
import type { List } from '#contract/lists'

interface OpenEntryRequest {
  list: List
  listEntry: ListEntry | EntryReference
  beginsWithTitle?: boolean
}

/** Shows an entry in front of the present screen. */
export function openEntry(scope: Scope, { list, listEntry, beginsWithTitle }: OpenEntryRequest): void {
  void scope
    .service('EntryService')
    .openEntryModal({ list, listEntry: listEntry as ListEntry, beginsWithTitle })
    .catch(ignoreCancel)
}
