/** The entries of a list beside its calendar, those without a date first. They are dragged onto a day, and back. */
import { component, type Observable, ObservableValue, peek, type Scope, tavrikIsOnMobile, text } from '#client/core'
import { type ListViewContext, nameInSentence } from '#client/lists'
import { EntryCard } from '#client/lists/card'
import { Button, type Copy, rowDrags, SearchField, Tab, Tabs } from '#client/ui'
import {
  AddItemControl,
  type ColumnRow,
  type EntryColumnSource,
  openEntryColumn,
  ScrollableBadges,
} from '#client/viewModi/framework'
import type { FilterTree } from '#contract/entries'
import type { ListElement } from '#contract/lists'
import { allElementsFilterId, dateTimeFilterModi, filterTermModi } from '#shared/constants/data-model/filters'
import { combineFilterTrees, type FilterTerm } from '#shared/filters/filter-tree'
import { type CalendarDrags, panelAttribute } from './grids/calendar-drags'

const modes = ['undated', 'dated', 'all'] as const
export type PanelMode = (typeof modes)[number]

interface EntriesPanelProps {
  context: ListViewContext
  dateElement$: Observable<ListElement>
  mode$: ObservableValue<PanelMode>
  drags: CalendarDrags
  onClose: () => void
}

/** In milliseconds. */
const afterTyping = 200

export const CalendarEntriesPanel = component<EntriesPanelProps>('tavrikCalendarEntriesPanel', (props, scope) => {
  const { dateElement$, onClose } = props
  const mode$ = props.mode$ as ObservableValue<PanelMode>
  const [context, drags] = [peek(props.context$), peek(props.drags$)]
  const { list$, rights } = context
  const collection = scope.service('CollectionService')
  const query$ = ObservableValue('')
  const filter$ = followPanelFilter(scope, context, { dateElement$, mode$, query$ })
  const column = openEntryColumn(scope, followSource(scope, context, filter$))

  let copy: Copy | undefined
  const panelDrags = rowDrags<ColumnRow, string>({
    canDrag: row => row.type === 'entry' && !tavrikIsOnMobile && peek(rights.canEdit$),
    accepts: () => false,
    onStart: (_row, _drag, made) => {
      copy = made
    },
    findTarget(row, point) {
      const target = row.type === 'entry' ? drags.findTarget(row.entry, peek(dateElement$), point) : undefined
      if (copy) copy.element.style.visibility = drags.showsArrival() ? 'hidden' : ''
      return target
    },
    onDrop: () => undefined,
    onEnd: drags.endArrival,
  })
  const takesDates = () => (mode$.getValue() === 'undated' ? { [panelAttribute]: '' } : {})

  return () => {
    const [mode, count] = [mode$.getValue(), column.total$.getValue()]
    const name = nameInSentence(list$.getValue(), count)
    return (
      <aside
        class="tavrik-calendar-panel ui-panel ui-panel--cards"
        aria-label={text('CALENDAR.PANEL')}
        {...takesDates()}
      >
        <header class="ui-bar">
          <Tabs label={text('CALENDAR_VIEW_MODE')} value$={mode$}>
            {modes.map(each => (
              <Tab key={each} of={each} count={each === mode ? count : undefined}>
                {text(`CALENDAR.PANEL.${each}`)}
              </Tab>
            ))}
          </Tabs>
          <span class="ui-push" />
          <Button kind="quiet" size="s" icon="x" label={text('COLUMN.CLOSE')} onPress={onClose} />
        </header>
        <span class="tavrik-calendar-panel__search">
          <SearchField value$={query$} placeholder={text('CALENDAR.PANEL.SEARCH', { count, name })} />
        </span>
        {rights.canCreate$.getValue() && mode !== 'dated' && (
          <AddItemControl
            list$={list$}
            createListEntryPrototype={given =>
              collection.getListEntryUpdateOrCreateParams({ ...given, listElements: peek(context.listElements$) })
            }
          />
        )}
        <ScrollableBadges
          column={column}
          label={text(`CALENDAR.PANEL.${mode}`)}
          drags={panelDrags}
          of="panel"
          drawEmpty={() => <p class="ui-meta tavrik-calendar-panel__search">{text(`CALENDAR.PANEL.EMPTY.${mode}`)}</p>}
        >
          {entry$ => (
            <EntryCard
              list$={list$}
              entry$={entry$}
              maxListElements="MAX"
              splitElementsFilter={({ listElement }) => listElement.uuid === dateElement$.getValue().uuid}
            />
          )}
        </ScrollableBadges>
      </aside>
    )
  }
})

interface PanelQuestion {
  dateElement$: Observable<ListElement>
  mode$: Observable<PanelMode>
  query$: Observable<string>
}

/** What the open list leaves, and of that what the panel asks for. */
function followPanelFilter(
  scope: Scope,
  { filterTree$ }: ListViewContext,
  { dateElement$, mode$, query$ }: PanelQuestion,
): Observable<FilterTree | null> {
  const searched$ = scope.DebouncedObservableValue(query$, afterTyping)
  return scope.ComputedObservableValue(
    [filterTree$, searched$, mode$, dateElement$],
    (filter, searched, mode, { id: elementId }) => {
      const query = searched.trim()
      const terms: FilterTerm[] = []
      if (query) terms.push({ elementId: allElementsFilterId, modus: filterTermModi.CONTAINS, text: query })
      if (mode === 'undated') terms.push({ elementId, dateType: dateTimeFilterModi.EMPTY })
      if (mode === 'dated') terms.push({ elementId, dateType: dateTimeFilterModi.FILLED })
      return combineFilterTrees(filter, terms.length ? { AND: { TERMS: terms } } : null)
    },
    { distinctUntilChanged: true },
  )
}

function followSource(
  scope: Scope,
  { list$ }: ListViewContext,
  filter$: Observable<FilterTree | null>,
): Observable<EntryColumnSource> {
  const listId = peek(list$).id as number
  const entries = scope.service('TavrikStore').entries({ listId })
  const orderBy = [{ column: 'sortOrder', direction: 'asc' as const }]
  return scope.ComputedObservableValue([filter$], filter => ({
    listIds: [listId],
    async loadPage(page) {
      const [listEntries, { filteredTotal }] = await Promise.all([
        entries.load({ ...page, filter, orderBy }),
        entries.count({ filter }),
      ])
      return { listEntries, filteredTotal }
    },
  }))
}
