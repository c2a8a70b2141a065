/** The keys of an open entry: to the next one, beside the page or over it, onto paper. Files that are pasted join the entry. */
import { allIdOf, ignoreCancel, type Observable, peek, type Scope, tavrikIsOnMobile, uniqueName } from '#client/core'
import { type DialogHandle, type DialogName, hasDialog, pastedFiles, TavrikShortcutLogic } from '#client/ui'
import type { ListEntry } from '#contract/entries'
import type { List } from '#contract/lists'

interface ShortcutParameters {
  $dialog: Pick<DialogHandle<unknown>, 'docked$' | 'dock' | 'undock'>
  list$: Observable<List>
  listEntry$: Observable<ListEntry>
  uploadFilesForEntry?: (files: File[]) => unknown
}

/** In milliseconds: the next entry may have to be loaded. */
const maxWalkMs = 3000
let walkedAt = Number.NEGATIVE_INFINITY
/** Whoever comes from one entry to the next by keys, or makes one, goes on in it, also where it opens beside the page. */
export const arrivesByKeys = (): boolean => performance.now() - walkedAt < maxWalkMs
/** The entry that opens next is opened by keys. */
export function comeByKeys(): void {
  walkedAt = performance.now()
}

/**
 * Opens the entry before or behind the one that is open. Who goes on before that has come leads on from there, not from
 * what is still shown.
 */
export function goToNeighbour(scope: Scope, shown: ListEntry, direction: 1 | -1): boolean {
  const { getVisibleEntries, getNextEntry, getPreviousEntry } = scope.service('CollectionService')
  const { transition, params } = scope.service('TavrikRouter').globals
  const { entryAllId } = transition?.params('to') ?? params
  const isOpening = (entry: ListEntry) => entryAllId === entry.shortId || entryAllId === entry.uuid
  const from = getVisibleEntries().find(isOpening) ?? shown
  const entry = direction > 0 ? getNextEntry(from) : getPreviousEntry(from)
  if (entry) void scope.service('TavrikUrlService').goToEntryState({ entryAllId: allIdOf(entry) })
  return Boolean(entry)
}

/** Ends with the scope of the dialog. */
export function setupEntryDetailsDialogShortcuts(scope: Scope, parameters: ShortcutParameters): void {
  if (tavrikIsOnMobile) return
  const { $dialog, list$, listEntry$, uploadFilesForEntry } = parameters
  const dialogs = scope.service('TavrikUiDialogService')

  function switchEntry(direction: 1 | -1): void {
    if (!peek($dialog.docked$) && goToNeighbour(scope, peek(listEntry$), direction)) comeByKeys()
  }
  function print(): void {
    if (!hasDialog('PrintEntryDialog')) return
    const input = { list: peek(list$), listEntry: peek(listEntry$) }
    void dialogs
      .createDialog('PrintEntryDialog' as DialogName, input as never)
      .open()
      .catch(ignoreCancel)
  }

  const keys = TavrikShortcutLogic(scope, {
    accessId: uniqueName('entry-details'),
    getScopeName: () => 'detailsViewPopupOrModalScope',
    onShortcut(action, event) {
      if (action.type === 'SWITCH_ITEM') return switchEntry(action.direction)
      event.preventDefault()
      if (action.type === 'PRINT_ENTRY') print()
      else if (action.type === 'TOGGLE_MODE') peek($dialog.docked$) ? $dialog.undock() : $dialog.dock()
    },
  })
  keys.requestExclusiveKeyAccess()
  // What floats over the page again is in front of it, and hears the keys before it.
  scope.own(
    $dialog.docked$.onChange(isDocked => {
      if (isDocked) return
      scope.after(0, () => {
        keys.releaseExclusiveKeyAccess()
        keys.requestExclusiveKeyAccess()
      })
    }),
  )
  scope.listen<ClipboardEvent>(document, 'paste', event => {
    const files = pastedFiles(event)
    if (files.length && uploadFilesForEntry && keys.hasKeyListenerAccess()) uploadFilesForEntry(files)
  })
}
