import type { Scope } from '#client/core'
import type { DialogName } from '#client/ui'
import type { EntryReference, ListEntry } from '#contract/entries'
import type { List } from '#contract/lists'
import { isListSomeKindOfTaskList } from '#shared/lists/resource-types'

/** Shows an entry in front of the present screen. */
export function openEntry(
  scope: Scope,
  { list, listEntry }: { list: List; listEntry: ListEntry | EntryReference },
): void {
  const name = isListSomeKindOfTaskList(list) ? 'TaskDetailsDialog' : 'EntryDetailsDialog'
  void scope
    .service('TavrikUiDialogService')
    .show(name as DialogName, { list, listEntry: listEntry as ListEntry, reloadListEntry: true })
}
