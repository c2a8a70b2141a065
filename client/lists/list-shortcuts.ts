/** The keys that act on the selected entries of the open list, whichever view shows them. */
import { allIdOf, carryOut, peek, type Scope } from '#client/core'
import { TavrikShortcutLogic } from '#client/ui'
import type { ListEntry } from '#contract/entries'
import { viewTypes } from '#shared/views/view-types'
import { editTitleOfCard } from './card/card-events'
import { focusCard, keepFocusAmongCards } from './card/focus-card'
import { comeByKeys } from './entries/details-shortcuts'
import type { EntryRights } from './entry-rights'

/** They show an entry in its own place, and leaving it would show nothing. */
const viewsWithOpenEntry: ReadonlySet<number> = new Set([viewTypes.WIKI, viewTypes.OUTLINE])

/** Behind an open entry nobody sees what is chosen next, unless they are among the cards beside it. */
const isAmongCards = () =>
  !document.querySelector('.tavrik-ui-dialog--entry') || document.activeElement?.closest('main .tavrik-badge') != null

export function listenForListShortcuts(scope: Scope, rights: EntryRights): void {
  const collection = scope.service('CollectionService')
  const selection = scope.service('CollectionServiceSelectedEntries')
  const bulk = scope.service('BulkOperationService')
  const urls = scope.service('TavrikUrlService')

  keepFocusAmongCards(scope)

  const ofList = () => ({ listId: collection.getList()?.id as number })
  const count = () => selection.countSelectedListEntries(ofList())
  const showsOpenEntry = () => viewsWithOpenEntry.has(collection.getView()?.type ?? Number.NaN)
  const isEntryOpen = () => peek(urls.state$).name === urls.getEntryStateName()
  /** Where an entry has the place of the view, it alone is shown. */
  const findShown = () => (showsOpenEntry() && !isEntryOpen() ? [] : collection.getVisibleEntries())
  const findOnlyOne = () => {
    const [uuid] = selection.getSelectedListEntryUuids(ofList())
    const isOnly = count() === 1 && !selection.getSelectAllFlag(ofList())
    return isOnly ? { uuid, entry: findShown().find(each => each.uuid === uuid) } : undefined
  }

  /** Where the focus was when the present entry was selected: a button that was pressed before has had its turn. */
  let selected: { uuid?: string; focused: Element | null } = { focused: null }
  scope.own(
    selection.onChange(() => {
      const uuid = findOnlyOne()?.uuid
      if (uuid !== selected.uuid) selected = { uuid, focused: document.activeElement }
    }),
  )
  /** Enter presses the button or link to which people have gone since. */
  const isForFocused = ({ defaultPrevented }: Event) => {
    const { activeElement } = document
    return (
      defaultPrevented || (activeElement !== selected.focused && activeElement?.matches('a[href], button, summary'))
    )
  }

  // Each says whether it has taken the key.
  function selectAll(): true {
    selection.setSelectAllFlag({ ...ofList(), selectAll: true })
    return true
  }

  function clear(): true {
    selection.resetSelection(ofList())
    selection.resetElementSelection(ofList())
    selection.setEntrySelectionModeActive({ ...ofList(), active: false })
    if (isEntryOpen() && collection.getView() && !showsOpenEntry()) void urls.goToViewState()
    return true
  }

  function edit(): boolean {
    const only = findOnlyOne()
    if (!only && (!count() || !scope.service('appConfig').get('supportsListEntryBulkActions'))) return false
    if (!peek(rights.canEdit$)) return true
    if (!only) carryOut(bulk.openBulkActionModalForSelectedEntries())
    else if (only.entry) editTitleOfCard(document.querySelector('.tavrik-list-page') ?? document, only.entry.uuid)
    return true
  }

  function open(): boolean {
    const only = findOnlyOne()
    if (!only?.uuid) return false
    // The focus may be in the view and not on the card, as in a mind map.
    comeByKeys()
    void urls.goToEntryState({ entryAllId: only.entry ? allIdOf(only.entry) : only.uuid })
    return true
  }

  async function archiveSelected(): Promise<void> {
    const entries = collection.getVisibleEntries()
    const isSelected = ({ uuid }: ListEntry) => selection.isListEntrySelected({ ...ofList(), listEntryUuid: uuid })
    const next = entries[entries.findLastIndex(isSelected) + 1] ?? entries.findLast(entry => !isSelected(entry))
    const isOnlyOne = findOnlyOne() !== undefined
    const isNextSeen = isAmongCards() && !showsOpenEntry()
    await bulk.deprecateSelectedListEntries()
    if (collection.getView()?.type === viewTypes.WIKI && isEntryOpen()) return void urls.goToViewState()
    if (!next || !isNextSeen) return
    // The selection goes on to the next entry, as it does in a file manager. It is not ticked, or it would go with those
    // that are ticked next.
    if (isOnlyOne) selection.replaceSelection({ ...ofList(), selectedUuids: [next.uuid], isOpened: true })
    // After two questions in a row nobody knows any more where the focus was.
    scope.after(0, () => focusCard(next.uuid))
  }
  function archive(): boolean {
    const only = findOnlyOne()
    // Nobody archives by a key what they do not see.
    if (!count() || (only && !only.entry)) return false
    if (peek(rights.canArchive$)) carryOut(archiveSelected())
    return true
  }

  function print(): boolean {
    const list = collection.getList()
    const printing = list && scope.service('appConfig').getInContext('printList', { list })
    if (printing) carryOut(printing)
    return Boolean(printing)
  }

  const actions: Readonly<Record<string, () => boolean>> = {
    SELECT_ALL: selectAll,
    CLEAR: clear,
    INLINE_EDIT_OR_BULK_ACTION: edit,
    OPEN_DETAILS_VIEW: open,
    DELETE: archive,
    PRINT_LIST: print,
  }
  TavrikShortcutLogic(scope, {
    accessId: 'global-list-shortcuts',
    getScopeName: () => 'globalListScope',
    onShortcut({ type }, event) {
      if (type === 'OPEN_DETAILS_VIEW' && isForFocused(event)) return
      // A key that is held down, as to empty a field that has not got the focus, archives one entry and not all of them.
      if (type === 'DELETE' && event.repeat) return event.preventDefault()
      if (actions[type]?.()) event.preventDefault()
    },
  }).requestExclusiveKeyAccess()
}
