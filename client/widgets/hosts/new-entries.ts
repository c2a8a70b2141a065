import { ignoreCancel, peek, type Scope } from '#client/core'
import type { ListViewContext } from '#client/lists'

/** Among charts there is no place for a new entry: the button in the list's bar asks for it in a dialog. */
export function createEntriesInDialog(
  scope: Scope,
  { list$, commands }: ListViewContext,
  options: { openCreatedEntry: boolean },
): void {
  const { openDialog } = scope.service('GlobalAddEntryService')
  commands.onCreateEntry(
    () => void openDialog({ selectedList: peek(list$), showListSelection: false, ...options }).catch(ignoreCancel),
  )
}
