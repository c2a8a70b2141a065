/** The entries of a list beside a calendar, those without a date first. They are dragged onto a day, and back. */
import { component, type Observable, ObservableValue, peek, type Scope, tavrikIsOnMobile, text } from '#client/core'
import { withoutSearch } from '#client/filters'
import { followNewEntries, nameInSentence } from '#client/lists'
import { EntryCard } from '#client/lists/card'
import { Button, type DraggedCopy, rowDrags, SearchField, Tab, Tabs } from '#client/ui'
import {
  AddItemControl,
  type ColumnRow,
  type EntryColumnSource,
  openEntryColumn,
  ScrollableBadges,
} from '#client/viewModi/framework'
import type { FilterTree, ListEntry } from '#contract/entries'
import type { List, ListElement } from '#contract/lists'
import { allElementsFilterId, dateTimeFilterModi, filterTermModi } from '#shared/constants/data-model/filters'
import { combineFilterTrees, type FilterTerm } from '#shared/filters/filter-tree'
import { type ArrivalLook, type CalendarDrags, panelAttribute } from './grids/calendar-drags'

const modes = ['undated', 'dated', 'all'] as const
export type PanelMode = (typeof modes)[number]

/** Whose entries the panel holds. */
export interface PanelSource extends ArrivalLook {
  list$: Observable<List>
  listElements$: Observable<readonly ListElement[]>
  /** The field that places them in the calendar. */
  dateElement$: Observable<ListElement>
  /** What the calendar itself leaves. */
  filterTree$: Observable<FilterTree | null>
  /** These two are asked while something is rendered, and followed. */
  canEdit(): boolean
  canCreate(): boolean
}

interface EntriesPanelProps {
  source: PanelSource
  mode$: ObservableValue<PanelMode>
  drags: CalendarDrags
  /** Above the rest, where the calendar shows other lists, too. */
  title?: string
  onClose: () => void
}

/** In milliseconds. */
const afterTyping = 200

export const CalendarEntriesPanel = component<EntriesPanelProps>('tavrikCalendarEntriesPanel', (props, scope) => {
  const { onClose } = props
  const mode$ = props.mode$ as ObservableValue<PanelMode>
  const drags = peek(props.drags$)
  const source = peek(props.source$)
  const { list$, listElements$, dateElement$, canEdit, canCreate } = source
  const collection = scope.service('CollectionService')
  const query$ = ObservableValue('')
  const filter$ = followPanelFilter(scope, source, { mode$, query$ })
  const column = openEntryColumn(scope, followSource(scope, source, filter$))

  let copy: DraggedCopy | undefined
  const panelDrags = rowDrags<ColumnRow, string>({
    canDrag: row => row.type === 'entry' && !tavrikIsOnMobile && canEdit(),
    accepts: () => false,
    onStart: (_row, _drag, made) => {
      copy = made
    },
    findTarget(row, point) {
      const target = row.type === 'entry' ? drags.findTarget(row.entry, peek(dateElement$), point, source) : undefined
      if (copy) copy.element.style.visibility = drags.showsArrival() ? 'hidden' : ''
      return target
    },
    onDrop: () => undefined,
    onEnd: drags.endArrival,
  })
  const takesDates = () => (mode$.getValue() === 'undated' ? { [panelAttribute]: dateElement$.getValue().uuid } : {})
  const closeButton = () => <Button kind="quiet" size="s" icon="x" label={text('COLUMN.CLOSE')} onPress={onClose} />

  return () => {
    const mode = mode$.getValue()
    const count = column.total$.getValue()
    const name = nameInSentence(list$.getValue(), count)
    const title = props.title$.getValue()
    return (
      <aside
        class="tavrik-calendar-panel ui-panel ui-panel--cards"
        aria-label={text('CALENDAR.PANEL')}
        {...takesDates()}
      >
        {title && (
          <header class="ui-bar">
            <h2 class="ui-strong ui-truncate">{title}</h2>
            <span class="ui-push" />
            {closeButton()}
          </header>
        )}
        <div class="ui-bar">
          <Tabs label={text('CALENDAR_VIEW_MODE')} value$={mode$}>
            {modes.map(each => (
              <Tab key={each} of={each} count={each === mode ? count : undefined}>
                {text(`CALENDAR.PANEL.${each}`)}
              </Tab>
            ))}
          </Tabs>
          <span class="ui-push" />
          {!title && closeButton()}
        </div>
        <span class="tavrik-calendar-panel__search">
          <SearchField value$={query$} placeholder={text('CALENDAR.PANEL.SEARCH', { count, name })} />
        </span>
        {canCreate() && mode !== 'dated' && (
          <AddItemControl
            list$={list$}
            createListEntryPrototype={given =>
              collection.getListEntryUpdateOrCreateParams({ ...given, listElements: peek(listElements$) })
            }
            filter={() => peek(source.filterTree$)}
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
  mode$: Observable<PanelMode>
  query$: Observable<string>
}

/** What the calendar leaves, and of that what the panel asks for. */
function followPanelFilter(
  scope: Scope,
  { filterTree$, dateElement$ }: PanelSource,
  { mode$, query$ }: PanelQuestion,
): Observable<FilterTree | null> {
  const searched$ = scope.DebouncedObservableValue(query$, afterTyping)
  return scope.DistinctObservableValue(
    [filterTree$, searched$, mode$, dateElement$],
    (filter, searched, mode, { id: elementId }) => {
      const query = searched.trim()
      const terms: FilterTerm[] = []
      if (query)
        terms.push({
          elementId: allElementsFilterId,
          modus: filterTermModi.CONTAINS,
          text: query,
          ignoresAccents: true,
        })
      if (mode === 'undated') terms.push({ elementId, dateType: dateTimeFilterModi.EMPTY })
      if (mode === 'dated') terms.push({ elementId, dateType: dateTimeFilterModi.FILLED })
      return combineFilterTrees(filter, terms.length ? { AND: { TERMS: terms } } : null)
    },
  )
}

function followSource(
  scope: Scope,
  { list$, listElements$ }: PanelSource,
  filter$: Observable<FilterTree | null>,
): Observable<EntryColumnSource> {
  const listId = peek(list$).id
  const entries = scope.service('TavrikStore').entries({ listId })
  const { currentUser$ } = scope.service('AuthenticationService')
  const newUuids$ = followNewEntries(scope, filter$)
  /** Those that only a search leaves out. They stand behind the others. */
  async function loadNew(filter: FilterTree | null): Promise<readonly ListEntry[]> {
    const uuids = [...peek(newUuids$)]
    if (!uuids.length) return []
    const question = { listElements: peek(listElements$), currentUser: peek(currentUser$) }
    const listEntries = await entries.loadViaUUID({ uuids })
    const found = new Set(entries.applyFilterSync({ ...question, listEntries, filter }))
    return entries
      .applyFilterSync({ ...question, listEntries, filter: withoutSearch(filter ?? {}) })
      .filter(entry => !found.has(entry))
  }
  const orderBy = [{ column: 'sortOrder', direction: 'asc' as const }]
  return scope.ComputedObservableValue([filter$], filter => ({
    listIds: [listId],
    async loadPage(page) {
      const [listEntries, { filteredTotal }, made] = await Promise.all([
        entries.load({ ...page, filter, orderBy }),
        entries.count({ filter }),
        loadNew(filter),
      ])
      const first = Math.max(0, page.skip - filteredTotal)
      const others = made.slice(first, Math.max(0, page.skip + page.limit - filteredTotal))
      return { listEntries: [...listEntries, ...others], filteredTotal: filteredTotal + made.length }
    },
  }))
}
