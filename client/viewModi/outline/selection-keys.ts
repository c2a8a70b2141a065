/** Keys for selected blocks, while nobody writes in one. */
import { carryOut, isSomeKindOfInput, peek, type Scope } from '#client/core'
import type { ListEntry } from '#contract/entries'
import { prepareCopying } from './copy-blocks'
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
    selected.replaceSelection({ listId, selectedUuids: isBlock ? [root.uuid, ...below] : below })
  }
  async function archive(): Promise<void> {
    const tops = selectedEntries()
    if (!tops.length) return
    const listEntryUuids = tops.map(({ uuid }) => uuid)
    selected.resetSelection({ listId })
    getSelection()?.removeAllRanges()
    await notes.whenSent()
    await scope.service('QuillbrookEntriesService').deprecateListEntries({ listId, listEntryUuids })
  }
  const steps = () => makeSelectedSteps(outline.context)
  function changeDepth(way: 1 | -1): void {
    outline.take(({ root }) => steps().changeDepth(root, selectedEntries(), way))
  }
  function move(way: 1 | -1): void {
    outline.take(({ root }) => steps().move(root, selectedEntries(), way))
  }
  /** With Shift the last one that was reached moves, and all between it and the first are selected. */
  let anchor: string | undefined
  let head: string | undefined
  function go(way: 1 | -1, isExtending: boolean): void {
    const order = outline.visibleBlocks().map(({ uuid }) => uuid)
    const focused = document.activeElement
      ?.closest('[outline-list-entry-uuid]')
      ?.getAttribute('outline-list-entry-uuid')
    const chosen = order.filter(uuid => uuids().includes(uuid))
    if (!head || !chosen.includes(head)) head = way > 0 ? chosen.at(-1) : chosen[0]
    if (!anchor || !chosen.includes(anchor)) anchor = way > 0 ? chosen[0] : chosen.at(-1)
    const next = order[order.indexOf(head ?? focused ?? '') + way]
    if (!next) return
    head = next
    if (!isExtending) anchor = next
    const [from, to] = [order.indexOf(anchor ?? next), order.indexOf(next)].sort((one, other) => one - other)
    selected.replaceSelection({ listId, selectedUuids: order.slice(from, (to ?? 0) + 1) })
    focusBlock(next)
  }

  /** Its text, once that is no field any more. */
  function focusBlock(uuid: string): void {
    scope.after(0, () => {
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
    if (!isSelected()) return false
    if (key === 'Escape') selected.resetSelection({ listId })
    else if (key === 'ArrowUp' || key === 'ArrowDown') {
      const way = key === 'ArrowDown' ? 1 : -1
      if (!altKey) go(way, shiftKey)
      else if (peek(canEdit$)) move(way)
    } else if (!peek(canEdit$) || altKey) return false
    else if (key === 'Delete' || key === 'Backspace') {
      if (outline.context.canArchive?.()) carryOut(archive())
    } else if (key === 'Tab') changeDepth(shiftKey ? -1 : 1)
    else if (key === 'Enter') {
      const [only] = uuids().slice(-1)
      if (!only) return false
      outline.startInlineEditForBlock({ listEntryUuid: only })
    } else return false
    return true
  }
  const name = `tavrik-outline-selection-${++count}`
  const shortcuts = scope.service('ShortcutService')
  /** Also while none is selected: of the list it would mean the whole notebook. */
  const isForAll = ({ key, ctrlKey, metaKey, shiftKey, altKey }: KeyboardEvent) =>
    (ctrlKey || metaKey) && !shiftKey && !altKey && key.toLowerCase() === 'a'
  /** The page that is open counts as selected. With Alt that leads to its neighbours. */
  const hasBlocks = () => uuids().some(uuid => uuid !== peek(outline.root$)?.uuid)
  const isMeant = (event: KeyboardEvent) => {
    // Tab leads on through the page, and Enter presses the button that has the focus.
    if (event.key === 'Enter' && event.target instanceof Element && event.target.closest('a[href], button'))
      return false
    return event.altKey || event.key === 'Tab' ? hasBlocks() : isSelected()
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
  function copy(event: ClipboardEvent): boolean {
    const root = peek(outline.root$)
    const isOfText = event.target instanceof Element && isSomeKindOfInput(event.target)
    if (!root || !event.clipboardData || event.defaultPrevented || isOfText || !hasBlocks()) return false
    if (getSelection()?.isCollapsed === false) return false
    copyBlocks(new Set(uuids()), event.clipboardData)
    event.preventDefault()
    return true
  }
  /** Readers take words along, too. */
  scope.listen<ClipboardEvent>(document, 'copy', copy)
  scope.listen<ClipboardEvent>(document, 'cut', event => {
    if (copy(event) && peek(canEdit$) && outline.context.canArchive?.()) carryOut(archive())
  })
  return { selectAll, focusBlock }
}
let count = 0
