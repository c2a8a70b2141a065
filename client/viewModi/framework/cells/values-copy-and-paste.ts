/**
 * Copies and pastes the value of one selected cell, for views whose cell is one entry and one field of the list's
 * selection. Acts only while the view's shortcuts hold the keyboard; all else is left to the browser.
 */
import type { CellContext, CellProps } from '#client/controls'
import { type Observable, peek, type Scope } from '#client/core'
import type { List } from '#contract/lists'
import { readValueFrom, writeValue } from './value-on-clipboard'

interface ValuesCopyAndPaste {
  list$: Observable<List>
  cellContext$: Observable<CellContext>
  /** What `TavrikShortcutLogic` answers with. */
  shortcuts: { hasKeyListenerAccess(): boolean }
}

export function listenForCopyAndPaste(scope: Scope, { list$, cellContext$, shortcuts }: ValuesCopyAndPaste): void {
  const selection = scope.service('CollectionServiceSelectedEntries')
  const collection = scope.service('CollectionService')

  /** Null: one cell is selected, and gone. */
  function findCell(): CellProps | null | undefined {
    const listId = peek(list$).id as number
    const entryUuids = selection.getSelectedListEntryUuids({ listId })
    const elementUuids = selection.getSelectedListElementUuids({ listId })
    if (selection.getSelectAllFlag({ listId }) || entryUuids.length !== 1 || elementUuids.length !== 1) return undefined
    const entry = collection.getVisibleEntries().find(({ uuid }) => uuid === entryUuids[0])
    const element = collection.getElements()?.find(({ uuid }) => uuid === elementUuids[0])
    if (!entry) console.error('handleCopyShortcut: listEntry not found.', entryUuids)
    else if (!element) console.error('handleCopyShortcut: listElement not found.', elementUuids)
    return entry && element ? { entry, element, context: peek(cellContext$) } : null
  }
  scope.listen<ClipboardEvent>(document, 'copy', event => {
    const cell = shortcuts.hasKeyListenerAccess() ? findCell() : undefined
    if (cell === undefined) return
    event.preventDefault()
    const written = cell && writeValue(cell)
    if (written) event.clipboardData?.setData('text/plain', written)
  })
  scope.listen<ClipboardEvent>(document, 'paste', event => {
    const hasText = [...(event.clipboardData?.items ?? [])].some(({ kind }) => kind !== 'file')
    const cell = hasText && shortcuts.hasKeyListenerAccess() ? findCell() : undefined
    if (cell === undefined) return
    event.preventDefault()
    const pasted = event.clipboardData?.getData('text/plain')
    const values = cell && pasted && !cell.context.isReadOnly ? readValueFrom(pasted, cell) : undefined
    if (cell && values) void cell.context.save(cell.entry, values)
  })
}
