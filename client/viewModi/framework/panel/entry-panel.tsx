/** A panel beside a view, with entries to drag into it. */
import './entry-panel.css'
import type { ComponentChildren } from 'preact'
import { anyStringMatches, component, type Observable, ObservableValue, peek, text } from '#client/core'
import { EntryCard } from '#client/lists/card'
import { Button, Count, type RowDrags, SearchField } from '#client/ui'
import type { ListEntry } from '#contract/entries'
import type { List } from '#contract/lists'
import type { ColumnRow } from '../column/column-rows'
import { fixedColumn } from '../column/fixed-column'
import { ScrollableBadges } from '../column/scrollable-badges'

export interface EntryPanelProps {
  title: string
  list$: Observable<List>
  /** All that wait there. The panel searches among them. */
  entries$: Observable<readonly ListEntry[]>
  /** What is searched for, where that outlives the panel. */
  query$?: ObservableValue<string>
  drags?: RowDrags<ColumnRow, string>
  /** What the panel is called among the columns of the same drags. */
  of?: string
  onClose: () => void
  /** What can be done with an entry without dragging it. */
  renderTools?: (entry: ListEntry) => ComponentChildren
  /** What can be done with all that the search has found. */
  renderToolsOfAll?: (found: readonly ListEntry[]) => ComponentChildren
  /** Below the search, such as the line that adds entries. */
  children?: ComponentChildren
}

export const EntryPanel = component<EntryPanelProps>('tavrikEntryPanel', (props, scope) => {
  const { list$, entries$, renderTools, renderToolsOfAll, onClose } = props
  const query$ = (peek(props.query$) === undefined ? ObservableValue('') : props.query$) as ObservableValue<string>
  const found$ = scope.ComputedObservableValue([entries$, query$], (entries, query) => {
    const wanted = query.trim()
    return wanted ? entries.filter(({ displayString }) => anyStringMatches([displayString], wanted)) : entries
  })
  const column = fixedColumn(scope, found$)
  return () => (
    <aside class="tavrik-entry-panel ui-panel ui-panel--cards" aria-label={props.title$.getValue()}>
      <header class="ui-bar">
        <h2 class="ui-strong">{props.title$.getValue()}</h2>
        <Count value={entries$.getValue().length} />
        <span class="ui-push" />
        <Button kind="quiet" size="s" icon="x" label={text('COLUMN.CLOSE')} onPress={onClose} />
      </header>
      <span class="tavrik-entry-panel__search">
        <SearchField value$={query$} placeholder={text('COLUMN.SEARCH')} />
      </span>
      {renderToolsOfAll?.(found$.getValue())}
      {props.children$.getValue()}
      <ScrollableBadges
        column={column}
        label={props.title$.getValue()}
        drags={peek(props.drags$)}
        of={peek(props.of$)}
        drawEmpty={() => <p class="ui-meta tavrik-entry-panel__search">{text('COLUMN.EMPTY')}</p>}
      >
        {entry$ => (
          <EntryCard list$={list$} entry$={entry$} additionalHoverButtonsRight={renderTools(entry$.getValue())} />
        )}
      </ScrollableBadges>
    </aside>
  )
})
