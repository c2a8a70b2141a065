/** Keys for selected blocks, while nobody writes in one. */
import { isSomeKindOfInput, peek, type Scope, uniqueName } from '#client/core'
import type { ListEntry } from '#contract/entries'
import { findTopmost } from '#shared/notebook/outline'
import { prepareCopying, readCopiedBlocks } from './copy-blocks'
import { pasteBlocks } from './editor/paste'
import { walkBelow } from './notes/tree'
import type { OutlineController } from './outline-controller'
import { makeSelectedSteps } from './steps/selected'

export function listenForSelectionKeys(scope: Scope, outline: OutlineController) {
  const { notes, selected, listId, writing, canEdit$ } = outline
  const events = scope.service('TavrikGlobalEventService')
  const uuids = () => selected.getSelectedListEntryUuids({ listId })
  const isSelected = () => uuids().length > 0

  /** In the order of the outline, also those that collapsed blocks hide. */
  function selectedEntries(): ListEntry[] {
    const root = peek(outline.root$)
    const chosen = new Set(uuids())
    return root ? walkBelow(notes, root).flatMap(({ entry }) => (chosen.has(entry.uuid) ? [entry] : [])) : []
  }
  function selectAll(): void {
    const root = peek(outline.root$)
    if (!root) return
    writing.close()
    const below = walkBelow(notes, root).map(({ entry }) => entry.uuid)
    const isBlock = (root[notes.keys.parents] ?? []).length > 0
    const visible = outline.visibleBlocks()
    anchor = visible[0]?.uuid
    head = visible.at(-1)?.uuid
    selected.replaceSelection({ listId, selectedUuids: isBlock ? [root.uuid, ...below] : below })
  }
  function archive(): void {
    const chosen = selectedEntries()
    if (!chosen.length) return
    selected.resetSelection({ listId })
    getSelection()?.removeAllRanges()
    outline.take(() => steps().archive(chosen))
  }
  const steps = () => makeSelectedSteps(outline.context)
  function changeDepth(way: 1 | -1): void {
    outline.take(({ root }) => steps().changeDepth(root, selectedEntries(), way))
  }
  function move(way: 1 | -1): void {
    outline.take(({ root }) => steps().move(root, selectedEntries(), way))
  }
  /** Its text gets the focus in a moment. The next key may come before. */
  let focusing: string | undefined
  const findFocused = () =>
    focusing ??
    document.activeElement?.closest('[outline-list-entry-uuid]')?.getAttribute('outline-list-entry-uuid') ??
    undefined
  /** With Shift the last one that was reached moves, and all between it and the first are selected. */
  let anchor: string | undefined
  let head: string | undefined
  function go(way: 1 | -1, isExtending: boolean): void {
    const order = outline.visibleBlocks().map(({ uuid }) => uuid)
    const focused = findFocused()
    const chosen = order.filter(uuid => uuids().includes(uuid))
    if (!head || !chosen.includes(head)) head = way > 0 ? chosen.at(-1) : chosen[0]
    if (!anchor || !chosen.includes(anchor)) anchor = way > 0 ? chosen[0] : chosen.at(-1)
    // Beyond the ends there is none: of several that are selected the last one stays.
    const next = order[order.indexOf(head ?? focused ?? '') + way] ?? head
    if (!next) return
    head = next
    if (!isExtending) anchor = next
    else anchor ??= focused
    const [from, to] = [order.indexOf(anchor ?? next), order.indexOf(next)].sort((one, other) => one - other)
    selected.replaceSelection({ listId, selectedUuids: order.slice(from, (to ?? 0) + 1) })
    focusBlock(next)
  }

  /** Its text, once that is no field any more. */
  function focusBlock(uuid: string): void {
    focusing = uuid
    scope.after(0, () => {
      focusing = undefined
      const row = document.querySelector(`[outline-list-entry-uuid="${uuid}"]`)
      if (peek(writing.focused$) === null)
        row?.querySelector<HTMLElement>('.tavrik-outline-view__text, .tavrik-outline-view__title')?.focus()
    })
  }

  /** Whether the key was one of these. */
  function press(event: KeyboardEvent): boolean {
    const { key, shiftKey, altKey } = event
    if (isForAll(event)) {
      selectAll()
      return true
    }
    if (!isSelected() && !isFromFocus(event)) return false
    if (key === 'Escape') selected.resetSelection({ listId })
    else if (key === 'ArrowUp' || key === 'ArrowDown') {
      const way = key === 'ArrowDown' ? 1 : -1
      if (!altKey) go(way, shiftKey)
      else if (peek(canEdit$)) move(way)
    } else if (!peek(canEdit$) || altKey) return false
    else if (key === 'Delete' || key === 'Backspace') {
      if (outline.context.canArchive?.()) archive()
    } else if (key === 'Tab') changeDepth(shiftKey ? -1 : 1)
    else if (key === 'Enter') {
      const [only] = uuids().slice(-1)
      if (!only) return false
      outline.startInlineEditForBlock({ listEntryUuid: only })
    } else return false
    return true
  }
  const name = uniqueName('tavrik-outline-selection')
  const shortcuts = scope.service('ShortcutService')
  /** Also while none is selected: of the list it would mean the whole notebook. */
  const isForAll = ({ key, ctrlKey, metaKey, shiftKey, altKey }: KeyboardEvent) =>
    (ctrlKey || metaKey) && !shiftKey && !altKey && key.toLowerCase() === 'a'
  /** The page that is open counts as selected. With Alt that leads to its neighbours. */
  const hasBlocks = () => uuids().some(uuid => uuid !== peek(outline.root$)?.uuid)
  /** Whoever has left a block selects its neighbours from there. */
  const isFromFocus = ({ key, altKey }: KeyboardEvent) =>
    (key === 'ArrowUp' || key === 'ArrowDown') && !altKey && findFocused() !== undefined
  const isMeant = (event: KeyboardEvent) => {
    // Tab leads on through the page, and Enter presses the button that has the focus.
    if (event.key === 'Enter' && event.target instanceof Element && event.target.closest('a[href], button'))
      return false
    return event.altKey || event.key === 'Tab' ? hasBlocks() : isSelected() || isFromFocus(event)
  }
  const isForBlocks = (event: Event) =>
    event instanceof KeyboardEvent &&
    (isForAll(event) || (!event.ctrlKey && !event.metaKey && isMeant(event))) &&
    !shortcuts.isGlobalShortcut(event) &&
    !(event.target instanceof Element && isSomeKindOfInput(event.target))
  scope.own(events.requestExclusiveKeyListenerAccess(name, isForBlocks))
  scope.listen<KeyboardEvent>(document, 'keydown', event => {
    if (event.defaultPrevented || !isForBlocks(event) || !events.hasKeyListenerAccess(name, event)) return
    if (press(event)) {
      event.preventDefault()
      event.stopImmediatePropagation()
    }
  })
  const copyBlocks = prepareCopying(scope, outline)
  const isOfBlocks = ({ target, defaultPrevented }: ClipboardEvent) =>
    !defaultPrevented && !(target instanceof Element && isSomeKindOfInput(target)) && hasBlocks()
  /** Readers take words along, too. */
  function copy(event: ClipboardEvent): void {
    if (!event.clipboardData || !isOfBlocks(event) || getSelection()?.isCollapsed === false) return
    const isCut = event.type === 'cut' && peek(canEdit$) && outline.context.canArchive?.() === true
    copyBlocks(new Set(uuids()), event.clipboardData, isCut)
    event.preventDefault()
    if (isCut) archive()
  }
  scope.listen<ClipboardEvent>(document, 'copy', copy)
  scope.listen<ClipboardEvent>(document, 'cut', copy)
  scope.listen<ClipboardEvent>(document, 'paste', event => {
    const copied = event.clipboardData && isOfBlocks(event) && readCopiedBlocks(event.clipboardData)
    const last = findTopmost(selectedEntries(), notes.keys).at(-1)
    if (!copied || !last) return
    event.preventDefault()
    pasteBlocks(outline, copied, last)
  })
  return { selectAll, focusBlock }
}
