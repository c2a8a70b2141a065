import { peek, type Scope, type Stop } from '#client/core'
import { selectionOf } from '#client/lists'
import { moveByArrows, type VirtualScrollerModel } from '#client/ui'
import { type ColumnRow, listenForCardShortcuts } from '#client/viewModi/framework'
import type { ListEntry } from '#contract/entries'
import type { GroupedEntries } from './grouped-entries'

interface EntryKeys {
  entries: GroupedEntries
  scroller: VirtualScrollerModel<ColumnRow>
  canReorder(entry: ListEntry): boolean
}

/**
 * The keys of a list view. A selection belongs to one list: while several are shown, arrows move the focus alone.
 * Answers with what listens for these, and is done to the element around the entries.
 */
export function listenForEntryKeys(
  scope: Scope,
  { entries, scroller, canReorder }: EntryKeys,
): (box: HTMLElement) => Stop {
  const onlyListId$ = scope.ComputedObservableValue(() => {
    const [listId, ...others] = Object.keys(entries.listsById$.getValue())
    return listId === undefined || others.length ? undefined : Number(listId)
  })
  function focusAddLine(): void {
    void scroller.scrollTo({ rowIndex: 0 })
    scope.after(0, () => scroller.findElement('lead')?.querySelector('textarea')?.focus())
  }
  scope.follow(onlyListId$, (listId, keys) => {
    if (listId === undefined) return
    const selection = selectionOf(keys, listId)
    keys.own(selection.clear)
    const scopeName = 'groupedEntriesScope'
    listenForCardShortcuts(keys, { scopeName, selection, scroller, leave: focusAddLine, canReorder })
  })
  return box =>
    scope.listen<KeyboardEvent>(box, 'keydown', event => {
      if (peek(onlyListId$) === undefined) moveByArrows(box, '.tavrik-badge', event)
    })
}
