import './calendars.css'
import { formatDay } from '#client/controls'
import { component, ObservableValue, peek, text } from '#client/core'
import { Button, DialogToggle, mapResult, openUnderNotice } from '#client/ui'
import {
  CalendarBody,
  CalendarDataLogic,
  type CalendarHost,
  CalendarTimeGrid,
  makeGridContext,
  type NewEntryDates,
} from '#client/viewModi/calendar'
import type { FilterTree } from '#contract/entries'
import type { List } from '#contract/lists'
import { dayAt } from '#shared/dates/zones'
import { isFilterEmpty } from '#shared/filters/filter-tree'
import type { WidgetProps } from '../framework/widgets'
import { readLists, readWidgetFilter, settingOf } from '../reading/widget-filter'
import { readDateField } from './date-field'

/** In minutes, so in pixels: a working day begins there. */
const firstHourInSight = 470

/** The agenda of one day, over the hours of which entries are made and moved. */
export const DayWidget = component<WidgetProps>('tavrikDayWidget', (props, scope) => {
  const { widget$, sourceLists$ } = props
  const dashboard = peek(props.dashboard$)
  const dialogs = scope.service('TavrikUiDialogService')
  const appConfig = scope.service('appConfig')
  const cache = scope.service('WorkspacesAndListsLiveCache')
  const { hasPermissionsInResource } = scope.service('UserAccessService')

  const filter$ = scope.DistinctObservableValue(
    () => settingOf<FilterTree>(widget$.getValue().settings, 'virtualFilterTree') ?? null,
  )
  const lists$ = scope.ComputedObservableValue(() => readLists(dashboard, sourceLists$.getValue()))
  const dated$ = scope.ComputedObservableValue(() => {
    const lists = openUnderNotice(lists$.getValue())
    const findField = readDateField(scope, dashboard)
    const filterFor = readWidgetFilter(scope, dashboard, filter$.getValue())
    return (lists ?? []).flatMap(({ list, listId, elements }) => {
      const dateElement = findField(elements)
      return dateElement ? { list, listId, dateElement, filter: filterFor(list, elements) } : []
    })
  })
  const filterByListId$ = scope.DistinctObservableValue(() =>
    isFilterEmpty(filter$.getValue())
      ? null
      : Object.fromEntries(dated$.getValue().map(({ listId, filter }) => [listId, filter ?? {}])),
  )
  const fields$ = scope.ComputedObservableValue([lists$], result => {
    if (!result) return null
    return mapResult(result, lists => Object.fromEntries(lists.map(({ listId, elements }) => [listId, elements])))
  })
  const data = CalendarDataLogic(scope, {
    sources$: scope.DistinctObservableValue(() =>
      dated$.getValue().map(({ listId, dateElement }) => ({ listId, dateElementId: dateElement.id })),
    ),
    filterData$: scope.ComputedObservableValue(
      [filterByListId$],
      filterByListId => filterByListId && { filterByListId },
    ),
    fields$,
    isOnlyInSight: true,
  })

  const today = () => {
    const zone = peek(data.zone$)
    return dayAt(zone.wallClock(Date.now()))
  }
  const selectedDay$ = ObservableValue(today())
  const may = (permission: 'createListEntries' | 'updateListEntries', listId: number) =>
    hasPermissionsInResource({ listId, permissions: [permission] })

  async function addEntry({ date, endDate, hasTime }: NewEntryDates): Promise<unknown> {
    const dated = peek(dated$)
    const isSource = ({ id }: List) => dated.some(({ listId }) => listId === id)
    const workspaces = peek(cache.workspaces$).flatMap(workspace => {
      const lists = workspace.lists?.filter(isSource) ?? []
      return lists.length ? [{ ...workspace, lists }] : []
    })
    const dialog = await appConfig.getInContext('GlobalAddEntryDialog')?.({
      getWorkspacesWithLists: () => workspaces,
      dateDefaults: { date, hasTime, ...(endDate && { endDate }) },
      getFilterForList: ({ listId }: { listId: number }) => peek(filterByListId$)?.[listId] ?? null,
      getDateElementForList: (list: List) => dated.find(({ listId }) => listId === list.id)?.dateElement,
      ...(dated.length === 1 && { selectedList: dated[0]?.list, showListSelection: false }),
    })
    return dialog?.open()
  }

  const host: CalendarHost = {
    data,
    selectedDay$,
    addEntry,
    listElementsByListId$: scope.ComputedObservableValue(() => openUnderNotice(fields$.getValue())),
    mode$: ObservableValue('day'),
    setMode: () => {},
    listsById$: scope.ComputedObservableValue(() =>
      Object.fromEntries(sourceLists$.getValue().map(list => [list.id, list])),
    ),
    isFiltered$: scope.ComputedObservableValue(() => !isFilterEmpty(filter$.getValue())),
    look$: ObservableValue({ maxListElements: 0, imagePosition: 'none' } as never),
    canEdit: listId => may('updateListEntries', listId),
    canCreate: () => dated$.getValue().some(({ listId }) => may('createListEntries', listId)),
  }
  const context = makeGridContext(scope, host)
  const scrollTop$ = ObservableValue(firstHourInSight)
  const mode$ = ObservableValue<'day' | 'week'>('day')
  function picksDate() {
    const zone = peek(data.zone$)
    const selectedDate$ = ObservableValue(zone.dateTime(zone.startOf(peek(selectedDay$))))
    selectedDate$.onChange(date => selectedDay$.setValue(dayAt(zone.wallClock(date.epochMilliseconds))))
    return dialogs.createDialog('TavrikUiDatePickerDialog', { selectedDate$ }, { mode: 'dropdown' })
  }
  return () => {
    const day = selectedDay$.getValue()
    const step = (way: 1 | -1) => () => selectedDay$.setValue(day + way)
    return (
      <div class="tavrik-day">
        <div class="tavrik-month__bar">
          <DialogToggle opens={picksDate}>
            <Button class="ui-button--printed" kind="quiet" size="s">
              {formatDay(day, { weekday: 'short', day: 'numeric', month: 'short' })}
            </Button>
          </DialogToggle>
          <span class="tavrik-month__steps">
            <Button
              kind="quiet"
              size="s"
              icon="chevron-left"
              label={text('UI.DATE.PREVIOUS')}
              repeats
              onPress={step(-1)}
            />
            {day !== today() && (
              <Button kind="quiet" size="s" onPress={() => selectedDay$.setValue(today())}>
                {text('DATE_AND_TIME.TODAY')}
              </Button>
            )}
            <Button kind="quiet" size="s" icon="chevron-right" label={text('UI.DATE.NEXT')} repeats onPress={step(1)} />
          </span>
        </div>
        <div class="tavrik-calendar">
          <CalendarBody data={data}>
            <CalendarTimeGrid {...{ context, mode$, scrollTop$ }} />
          </CalendarBody>
        </div>
      </div>
    )
  }
})
