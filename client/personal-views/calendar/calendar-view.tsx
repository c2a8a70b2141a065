/** The dated entries of several lists, and events of calendars elsewhere, in one calendar. */
import './calendar-view.css'
import type { ComponentChildren } from 'preact'
import {
  carryOut,
  component,
  ignoreCancel,
  type Observable,
  ObservableValue,
  peek,
  tavrikIsOnMobile,
  tavrikIsOnMobilePhone,
  text,
} from '#client/core'
import { NavigationBar } from '#client/navigation'
import { Button, followCollaborators, Notice, openUnderNotice, selectDialog } from '#client/ui'
import {
  Calendar,
  CalendarDataLogic,
  type CalendarDrags,
  type CalendarHost,
  type NewEntryDates,
  readViewMode,
} from '#client/viewModi/calendar'
import { cardLookOf } from '#client/viewModi/framework'
import type { PublicUser } from '#contract/accounts'
import type { FilterTree } from '#contract/entries'
import type { CalendarSource } from '#contract/global-entries'
import type { List } from '#contract/lists'
import { dayAt } from '#shared/dates/zones'
import { combineFilterTrees, isFilterEmpty, type FilterTree as Tree } from '#shared/filters/filter-tree'
import { type FieldsByListId, followFieldsOfLists } from '../entries/fields-of-lists'
import { openPersonalView, type PersonalViewProps } from '../frame/open-view'
import { makeViewTools, type ViewTool } from '../frame/view-frame'
import { WorkspaceViewTabs } from '../frame/workspace-view-tabs'
import { CalendarSourcesPanel, isSame, makeCalendarSources, readCalendars, readSources } from './calendar-sources'
import { SourceEntries } from './source-entries'

const look = { imagePosition: 'top', maxListElements: 2 } as const
/** In pixels, of the window: beside the calendars the days of a month have room for titles. */
const minWidthWithPanel = 1600

export const UserCalendarView = component<PersonalViewProps>('tavrikUserCalendarView', ({ initialView$ }, scope) => {
  const frame = openPersonalView(scope, peek(initialView$))
  const { view, settings$, saveSettings, selectableLists$, virtualElements$, filter } = frame
  const virtual = scope.service('VirtualElementsService')
  const appConfig = scope.service('appConfig')
  const dialogs = scope.service('TavrikUiDialogService')
  const { currentUser$ } = scope.service('AuthenticationService')
  const { hasPermissionsInResource } = scope.service('UserAccessService')
  const { workspaces$ } = scope.service('WorkspacesAndListsLiveCache')

  const listsById$ = scope.ComputedObservableValue(
    (): Readonly<Record<number, List>> => Object.fromEntries(selectableLists$.getValue().map(list => [list.id, list])),
  )
  const sources$ = scope.DistinctObservableValue(() =>
    readSources(frame).filter(({ listId }) => listsById$.getValue()[listId]),
  )
  const externalCalendars$ = scope.DistinctObservableValue(() => readCalendars(frame))
  const listIds$ = scope.DistinctObservableValue(() => sources$.getValue().map(({ listId }) => listId))
  const fields$ = followFieldsOfLists(scope, listIds$)
  const listElementsByListId$ = scope.ComputedObservableValue([fields$], openUnderNotice<FieldsByListId>)

  // ---- Filter
  const getUserId = () => settings$.getValue().filterByUserId as number | null | undefined
  const virtualFilterTree$ = scope.DistinctObservableValue((): Tree | null => {
    const userId = getUserId()
    const own = filter.debouncedVirtualFilterTree$.getValue() as Tree | null
    const people = virtualElements$.getValue()?.find(({ resourceRole }) => resourceRole === 'assignments')
    if (!Number.isFinite(userId) || !people) return own
    const isAssigned = {
      elementKey: people.key,
      negated: false,
      modus: 'contains',
      filterPersons: [userId],
    }
    return combineFilterTrees(own, { AND: { TERMS: [isAssigned] } } as Tree)
  })
  const filterData$ = scope.ComputedObservableValue(() => {
    const tree = virtualFilterTree$.getValue()
    const virtualElements = virtualElements$.getValue()
    const fields = listElementsByListId$.getValue()
    if (isFilterEmpty(tree) || !virtualElements || !fields) return null
    const filterByListId: Record<number, FilterTree> = {}
    for (const { listId } of sources$.getValue()) {
      const listElements = fields[listId] ?? []
      filterByListId[listId] = virtual.concretizeVirtualFilterTree({
        virtualFilterTree: tree,
        virtualElements,
        listElements,
      })
    }
    return { filterByListId }
  })

  const data = CalendarDataLogic(scope, { sources$, filterData$, fields$, externalCalendars$ })
  const sources = makeCalendarSources(scope, frame, data.reloadExternalEvents)
  const zone = peek(data.zone$)
  const selectedDay$ = ObservableValue.withOptions(dayAt(zone.wallClock(Date.now())), {})

  // ---- New entries
  const { getWorkspacesWithLists } = scope.service('CreationPlacesService')
  const findDateElement = (listId: number) => {
    const source = peek(sources$).findLast(each => each.listId === listId)
    return peek(listElementsByListId$)?.[listId]?.find(({ id }) => id === source?.dateElementId) ?? null
  }
  async function addEntry({ date, endDate, hasTime }: NewEntryDates): Promise<unknown> {
    const ids = new Set(peek(sources$).map(({ listId }) => listId))
    if (!ids.size) {
      await scope.service('TavrikConfirmService').alert({ title: text('USER_CALENDAR_VIEW.SOURCE_REQUIRED') })
      throw new Error('No Sources')
    }
    const places = getWorkspacesWithLists(
      peek(workspaces$).map(workspace => ({ ...workspace, lists: workspace.lists?.filter(({ id }) => ids.has(id)) })),
    )
    const dialog = await appConfig.getInContext('GlobalAddEntryDialog')?.({
      getWorkspacesWithLists: () => places,
      showListSelection: ids.size > 1,
      dateDefaults: { date, hasTime, ...(endDate && { endDate }) },
      getDateElementForList: ({ id }: List) => findDateElement(id),
      getFilterForList: ({ listId }: { listId: number }) => peek(filterData$)?.filterByListId[listId] ?? null,
    })
    const entry = (await dialog?.open()) as { listId: number } | undefined
    // Whoever adds an entry here looks for it here, also where its calendar was hidden.
    const source = peek(sources$).findLast(({ listId }) => listId === entry?.listId)
    if (source?.visible === false) sources.updateSource(source, { visible: true })
    return entry
  }
  const addOnSelectedDay = () => {
    const { dateTime, startOf } = peek(data.zone$)
    carryOut(addEntry({ date: dateTime(startOf(peek(selectedDay$))), hasTime: false }))
  }

  // ---- Tools
  // Beside the sidebar of a tablet or a small window it would leave four days of a week.
  const isPanelOpen$ = scope.PersistedObservableValue({
    key: 'tavrik-calendar-sources-open',
    value: !tavrikIsOnMobile && innerWidth >= minWidthWithPanel,
  })
  /** Its entries stand in place of the calendars until the user closes them. */
  const planned$ = ObservableValue<CalendarSource | null>(null)
  function openEntries(source: CalendarSource): void {
    // What is dropped on a day has to be seen there.
    if (source.visible === false) sources.updateSource(source, { visible: true })
    planned$.setValue(source)
  }
  const panel = { frame, sources, listsById$, listElementsByListId$, openEntries }
  function togglePanel(): void {
    if (tavrikIsOnMobilePhone) void dialogs.createDialog('CalendarSourcesDialog', { panel }).open().catch(ignoreCancel)
    else isPanelOpen$.setValue(peek(planned$) !== null || !peek(isPanelOpen$))
    planned$.setValue(null)
  }
  function renderEntries(drags: CalendarDrags): ComponentChildren {
    const planned = planned$.getValue()
    const source = planned && sources$.getValue().find(isSame(planned))
    const list = source && listsById$.getValue()[source.listId]
    const listElements = (source && listElementsByListId$.getValue()?.[source.listId]) ?? []
    const dateElement = listElements.find(({ id }) => id === source?.dateElementId)
    if (!source || !list || !dateElement) return null
    const first = sources$.getValue().find(({ listId, visible }) => listId === source.listId && visible !== false)
    return (
      <SourceEntries
        key={`${source.listId} ${source.dateElementId}`}
        {...{ source, list, listElements, dateElement, drags }}
        filterTree={filterData$.getValue()?.filterByListId[source.listId] ?? null}
        isOneOfMany={first !== source}
        onClose={() => planned$.setValue(null)}
      />
    )
  }
  const users$ = followCollaborators(scope, { limit: 500 }) as Observable<readonly PublicUser[]>
  function nameUser(): string {
    const id = getUserId()
    const me = currentUser$.getValue()
    if (!Number.isFinite(id)) return text('USER_CALENDAR_VIEW.EVERYBODY')
    if (id === me?.id) return text('ASSIGNMENTS.ME')
    return users$.getValue().find(user => user.id === id)?.fullname ?? text('UNKNOWN_USER')
  }
  const personTool = (): ViewTool => ({
    key: 'person',
    icon: 'user',
    text: nameUser(),
    isChoice: true,
    opens() {
      const me = peek(currentUser$)
      const others = peek(users$).filter(({ id }) => id !== me?.id)
      const everybody = { id: null, fullname: text('USER_CALENDAR_VIEW.EVERYBODY') }
      const options = [everybody, ...(me ? [{ id: me.id, fullname: text('ASSIGNMENTS.ME') }] : []), ...others]
      return selectDialog(
        dialogs,
        {
          title: text('USER_CALENDAR_VIEW.WHOSE'),
          options: options as { id: number | null; fullname: string }[],
          initialOption: (options.find(({ id }) => id === getUserId()) ?? everybody) as never,
          key: 'id',
          displayKey: 'fullname',
        },
        { mode: 'dropdown' },
      )
    },
    onResult: ({ id }: { id: number | null }) => id !== getUserId() && saveSettings({ filterByUserId: id }),
  })
  async function openSettings(): Promise<void> {
    await dialogs.show('CalendarSettingsDialog', { view, usual: look }).catch(ignoreCancel)
    await view.save()
  }
  const tools = makeViewTools(scope, frame, {
    hasSources: false,
    menu: () => [
      // There the days can't be drawn on, and the bar has no room for the button.
      tavrikIsOnMobilePhone &&
        canCreate() && { title: text('PERSONAL_VIEWS.NEW_ENTRY'), icon: 'plus', onPress: addOnSelectedDay },
      { title: text('BUTTONS.SETTINGS'), icon: 'settings', hasMore: true, onPress: () => void openSettings() },
    ],
    tools: () => [
      {
        key: 'calendars',
        icon: 'layout-sidebar',
        label: text('USER_CALENDAR_VIEW.CALENDARS'),
        isPressed: !tavrikIsOnMobilePhone && isPanelOpen$.getValue(),
        onPress: togglePanel,
      },
      personTool(),
    ],
  })

  const canEdit = (listId: number) => hasPermissionsInResource({ listId, permissions: ['updateListEntries'] })
  const canCreate = () =>
    listIds$.getValue().some(listId => hasPermissionsInResource({ listId, permissions: ['createListEntries'] }))
  const host: CalendarHost = {
    data,
    selectedDay$,
    listsById$,
    listElementsByListId$,
    externalCalendars$,
    addEntry,
    canEdit,
    canCreate,
    mode$: scope.DistinctObservableValue(() => readViewMode(settings$.getValue().viewMode)),
    setMode: viewMode => saveSettings({ viewMode }),
    isFiltered$: scope.ComputedObservableValue(() => !isFilterEmpty(virtualFilterTree$.getValue())),
    look$: scope.ComputedObservableValue(() => cardLookOf(settings$.getValue(), look)),
    renderTools: () => (
      <>
        {tools.render()}
        {canCreate() && (
          <Button kind="primary" icon="plus" aria-label={text('PERSONAL_VIEWS.NEW_ENTRY')} onPress={addOnSelectedDay}>
            <span class="tavrik-calendar__word">{text('PERSONAL_VIEWS.NEW_ENTRY')}</span>
          </Button>
        )}
      </>
    ),
    getMenuItems: tools.getItems,
    renderPanel: drags =>
      renderEntries(drags) ??
      (!tavrikIsOnMobilePhone && isPanelOpen$.getValue() && <CalendarSourcesPanel {...panel} />),
  }

  // Somebody switched off the calendar elsewhere.
  scope.own(
    currentUser$.onChange((user, before) => {
      const isOn = user?.settings?.userCalendarSettings != null
      const wasOn = before?.settings?.userCalendarSettings != null
      if (user && wasOn && !isOn) void scope.service('TavrikUrlService').goToState({ name: 'index' })
    }),
  )

  /** A calendar that is shared shows to each only what they may read: a day that looks free may be taken. */
  const countMissing = () => {
    const lists = listsById$.getValue()
    const isReady = view.workspaceId !== undefined && listElementsByListId$.getValue() !== null
    return isReady ? readSources(frame).filter(({ listId }) => !lists[listId]).length : 0
  }

  return () => (
    <main class="ui-sheet tavrik-user-view">
      {(tavrikIsOnMobilePhone || view.workspaceId !== undefined) && <NavigationBar hasLine />}
      {view.workspaceId !== undefined && <WorkspaceViewTabs view={view} />}
      {/* Elsewhere the panel beside the calendar says so. */}
      {(tavrikIsOnMobilePhone || !isPanelOpen$.getValue()) &&
        !readSources(frame).length &&
        !readCalendars(frame).length && (
          <Notice
            action={
              <Button size="s" onPress={togglePanel}>
                {text('USER_CALENDAR_VIEW.CALENDARS')}
              </Button>
            }
          >
            {text('USER_CALENDAR_VIEW.EMPTY')}
          </Notice>
        )}
      {countMissing() > 0 && <Notice>{text('USER_CALENDAR_VIEW.LISTS_MISSING', { count: countMissing() })}</Notice>}
      <Calendar host={host} />
    </main>
  )
})
