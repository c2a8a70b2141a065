import { component, type Observable } from '#client/core'
import { EntryCard } from '#client/lists/card'
import { fixedColumn, ScrollableBadges } from '#client/viewModi/framework'
import type { ListEntry } from '#contract/entries'
import type { List } from '#contract/lists'

interface VirtualEntryListProps {
  list$: Observable<List>
  /** In the order in which they are shown. */
  entries$: Observable<readonly ListEntry[]>
}

/** Entries of one list that somebody holds already, as cards of any height. Only those in sight are in the page. */
export const VirtualEntryList = component<VirtualEntryListProps>('tavrikVirtualEntryList', (props, scope) => {
  const { list$, entries$ } = props
  const column = fixedColumn(scope, entries$)
  return () => (
    <ScrollableBadges column={column} itemHeight={38} label={list$.getValue().name}>
      {entry$ => <EntryCard list$={list$} entry$={entry$} maxListElements={4} openAsModal />}
    </ScrollableBadges>
  )
})
