/** The calendar of one list: its entries on their days, by one of its date fields. */
import { toFieldValue, valuesFor } from '#client/controls'
import {
  carryOut,
  component,
  ignoreCancel,
  type Observable,
  ObservableValue,
  peek,
  type Scope,
  text,
} from '#client/core'
import { followEntryCounts, type ListViewContext, type ListViewProps, type ViewSettings } from '#client/lists'
import { Button, DialogToggle, type MenuItems, partialResult } from '#client/ui'
import { cardLookOf, openPanelAsLinkSays } from '#client/viewModi/framework'
import type { List, ListElement } from '#contract/lists'
import { dateTimeFilterModi } from '#shared/constants/data-model/filters'
import { dayAt } from '#shared/dates/zones'
import { elementcategoriesByName } from '#shared/elements/element-categories'
import { combineFilterTrees } from '#shared/filters/filter-tree'
import { Calendar } from './calendar'
import type { CalendarHost, NewEntryDates } from './calendar-host'
import { calendarLook } from './calendar-view-settings'
import { CalendarDataLogic } from './engine/calendar-data-logic'
import { readViewMode } from './engine/days'
import { CalendarEntriesPanel, type PanelMode, type PanelSource } from './entries-panel'

interface CalendarSettings extends ViewSettings {
  view?: string | null
  /** The short id of the field that places the entries. */
  start?: string | null
}

const { Date: dateCategory } = elementcategoriesByName
/** In milliseconds. */
const betweenCounts = 500

/** "All" entries of a calendar have a date: the others are in no month that people can turn to. */
function leaveOutUndated(
  scope: Scope,
  { list$, filterTree$, commands }: ListViewContext,
  dateElement$: Observable<ListElement>,
  events$: Observable<unknown>,
): void {
  const entries = scope.service('TavrikStore').entries({ listId: peek(list$).id })
  const tell = (count: number) => {
    const dated = { elementId: peek(dateElement$).id, dateType: dateTimeFilterModi.FILLED }
    commands.setLeftOutEntries({ terms: [dated], count })
  }
  async function count(): Promise<void> {
    const filter = peek(filterTree$)
    const elementId = peek(dateElement$).id
    const undated = combineFilterTrees(filter, { AND: { TERMS: [{ elementId, dateType: dateTimeFilterModi.EMPTY }] } })
    const { filteredTotal } = await entries.count({ filter: undated })
    if (!scope.isEnded && filter === peek(filterTree$) && elementId === peek(dateElement$).id) tell(filteredTotal)
  }
  const countSoon = () => carryOut(count())
  scope.own(
    ObservableValue.stream([filterTree$, dateElement$], () => {
      tell(0)
      countSoon()
    }),
  )
  scope.own(scope.DebouncedObservableValue(events$, betweenCounts).onChange(countSoon))
}

export const CalendarView = component<ListViewProps>('tavrikCalendarView', ({ context$ }, scope) => {
  const context = peek(context$)
  const { list$, listElements$, filterTree$, view, rights, commands } = context
  const settings$ = view.settings$ as Observable<CalendarSettings>
  const saveSettings = (settings: CalendarSettings) => {
    view.extendSettings(settings)
    void view.save()
  }
  const listId = peek(list$).id

  /** The list screen offers to create one before it shows this view. When the last one goes, this view goes next. */
  let known: ListElement | undefined
  const dateElement$ = scope.DistinctObservableValue([listElements$, settings$], (elements, { start }) => {
    const dates = elements.filter(({ elementcategory }) => elementcategory === dateCategory.id)
    known = dates.find(({ shortId }) => shortId && shortId === start) ?? dates[0] ?? known
    return known as ListElement
  })
  const listsById$ = scope.ComputedObservableValue([list$], (list): Record<number, List> => ({ [listId]: list }))
  const listElementsByListId$ = scope.ComputedObservableValue([listElements$], elements => ({ [listId]: elements }))
  const data = CalendarDataLogic(scope, {
    sources$: scope.ComputedObservableValue([dateElement$], ({ id }) => [{ listId, dateElementId: id }]),
    filterData$: scope.ComputedObservableValue([filterTree$], filter =>
      filter ? { filterByListId: { [listId]: filter } } : null,
    ),
    fields$: scope.ComputedObservableValue([listElementsByListId$], elements => partialResult(elements)),
  })
  followEntryCounts(scope, context)
  scope.own(
    data.calendarEvents$.stream(events =>
      commands.setVisibleEntries(
        (events ?? [])
          .toSorted((a, b) => a.startDate - b.startDate)
          .flatMap(event => (event.isExternal || event.isVirtualOccurrence ? [] : [event.listEntry])),
      ),
    ),
  )

  leaveOutUndated(scope, context, dateElement$, data.calendarEvents$)

  const zone = peek(data.zone$)
  const selectedDay$ = ObservableValue.withOptions(dayAt(zone.wallClock(Date.now())), {})
  const addEntry = makeAddEntry(scope, context, dateElement$)
  const createOnSelectedDay = () => {
    const { dateTime, startOf } = peek(data.zone$)
    carryOut(addEntry({ date: dateTime(startOf(peek(selectedDay$))), hasTime: false }))
  }
  commands.onCreateEntry(createOnSelectedDay)

  // ---- Beside the modes
  const isPanelOpen$ = ObservableValue(false)
  openPanelAsLinkSays(scope, 'calendarUndatedEntries', isPanelOpen$)
  const panelMode$ = ObservableValue<PanelMode>('undated')
  const panelSource: PanelSource = {
    list$,
    listElements$,
    dateElement$,
    filterTree$,
    canEdit: () => rights.canEdit$.getValue(),
    canCreate: () => rights.canCreate$.getValue(),
  }
  const togglePanel = () => isPanelOpen$.setValue(!peek(isPanelOpen$))
  const chooseDateField = makeDateFieldDialog(scope, context, dateElement$)
  const setDateField = (element: ListElement | null) => element && saveSettings({ start: element.shortId })

  const host: CalendarHost = {
    data,
    selectedDay$,
    listsById$,
    listElementsByListId$,
    addEntry,
    mode$: scope.ComputedObservableValue(() => readViewMode(settings$.getValue().view)),
    setMode: mode => saveSettings({ view: mode }),
    isFiltered$: scope.ComputedObservableValue(() => filterTree$.getValue() !== null),
    look$: scope.ComputedObservableValue(() => cardLookOf(settings$.getValue(), calendarLook)),
    canEdit: () => rights.canEdit$.getValue(),
    canCreate: () => rights.canCreate$.getValue(),
    renderTools: () => (
      <>
        <DialogToggle opens={chooseDateField} onResult={setDateField}>
          <Button
            kind="quiet"
            icon="calendar-cog"
            label={text('CALENDAR.DATE_FIELD', { name: dateElement$.getValue().name })}
          />
        </DialogToggle>
        <Button
          kind="quiet"
          icon="calendar-off"
          label={text('CALENDAR.PANEL')}
          aria-pressed={isPanelOpen$.getValue()}
          onPress={togglePanel}
        />
      </>
    ),
    getMenuItems: (): MenuItems => [
      {
        title: text('CALENDAR.DATE_FIELD', { name: dateElement$.getValue().name }),
        icon: 'calendar-cog',
        hasMore: true,
        onPress: () => void chooseDateField().open().then(setDateField, ignoreCancel),
      },
      { title: text('CALENDAR.PANEL'), icon: 'calendar-off', onPress: togglePanel },
    ],
    renderPanel: drags =>
      isPanelOpen$.getValue() && (
        <CalendarEntriesPanel
          source={panelSource}
          drags={drags}
          mode$={panelMode$}
          onClose={() => isPanelOpen$.setValue(false)}
        />
      ),
  }
  return () => <Calendar host={host} />
})

/** Asks for the rest of an entry that was drawn on some days or hours. */
function makeAddEntry(
  scope: Scope,
  { list$, listElements$, filterTree$ }: ListViewContext,
  dateElement$: Observable<ListElement>,
) {
  const creation = scope.service('EntryService')
  const appConfig = scope.service('appConfig')
  return async ({ date, endDate, hasTime }: NewEntryDates): Promise<unknown> => {
    const list = peek(list$)
    const filterTree = peek(filterTree$)
    const dateElement = peek(dateElement$)
    if (creation.useDialogForCreationOfEntriesInList({ list })) {
      const entryPrototype = valuesFor(dateElement, toFieldValue({ date, endDate: endDate ?? null, hasTime }))
      return creation.openCreateEntryDialogForList({ list$, listElements$, filterTree, entryPrototype })
    }
    const dialog = await appConfig.getInContext('GlobalAddEntryDialog')?.({
      selectedList: list,
      showListSelection: false,
      dateDefaults: { date, hasTime, ...(endDate && { endDate }) },
      getDateElementForList: () => dateElement,
      getFilterForList: () => filterTree,
    })
    return dialog?.open()
  }
}

function makeDateFieldDialog(
  scope: Scope,
  { list$, listElements$ }: ListViewContext,
  dateElement$: Observable<ListElement>,
) {
  const store = scope.service('TavrikStore')
  const dialogs = scope.service('TavrikUiDialogService')
  const { createListElementFor } = scope.service('ListElementGenerator')
  return () =>
    dialogs.createDialog('SelectOrCreateElementDialog', {
      list: peek(list$),
      elements: peek(listElements$),
      validElementcategories: [dateCategory],
      dialogTitle: text('CALENDAR.CHOOSE_DATE_FIELD'),
      selectedElementUUID: peek(dateElement$).uuid,
      canCreate: true,
      createElement: () =>
        store.dispatch(
          store
            .elements({ listId: peek(list$).id })
            .create(createListElementFor({ elementcategory: dateCategory, listElements: peek(listElements$) })),
        ),
    })
}
