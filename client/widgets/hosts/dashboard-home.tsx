import { isEqual, upperFirst } from 'es-toolkit'
import { followGreeting, followNow } from '#client/controls'
import { component, getLocale, ObservableValue, TavPortal, tavrikIsOnMobilePhone, text } from '#client/core'
import { NavigationBar, navigationBarRegions } from '#client/navigation'
import { Button, type MenuItems, MenuToggle } from '#client/ui'
import { createUUID } from '#shared/utils/random'
import { findWidgetChanges } from '#shared/views/changed-widgets'
import { makeUsual } from '../framework/arrangement'
import { type WidgetRecord, widgetTypes } from '../framework/widgets'
import { ownTasksByDay } from '../tasks/task-settings'
import { openDashboardHost } from './dashboard-host'
import { DashboardWidgets } from './dashboard-widgets'
import { openManyListsDashboard } from './open-dashboard'

declare module '#shared/settings/settings' {
  interface UserSettings {
    projectsDashboardWidgets?: readonly WidgetRecord[] | null
  }
}

/** What is next for whoever looks, then how their projects stand. */
function makeDefaultWidgets(): WidgetRecord[] {
  const ofAllLists = { sourceFilter: { mode: 'denyList', listIds: [], workspaceIds: [], organizationIds: [] } }
  const ring = (dueFilter: 'day' | 'week', title: string, offsetColumns: number): WidgetRecord => ({
    uuid: createUUID(),
    type: widgetTypes.progressRing,
    title,
    columns: 2,
    height: 210,
    offsetColumns,
    offsetTop: 0,
    settings: { sourceFilter: null, filter: null, assignedToCurrentUser: true, dueFilter, aggregationId: null },
  })
  return [
    {
      uuid: createUUID(),
      type: widgetTypes.taskList,
      title: text('DASHBOARD_VIEW.MY_TASKS'),
      columns: 5,
      height: 420,
      offsetColumns: 0,
      offsetTop: 0,
      settings: { ...ofAllLists, ...ownTasksByDay },
    },
    {
      uuid: createUUID(),
      type: widgetTypes.day,
      title: text('WIDGETS.CALENDAR'),
      columns: 3,
      height: 690,
      offsetColumns: 5,
      offsetTop: 0,
      settings: { ...ofAllLists, virtualFilterTree: {} },
    },
    ring('day', text('DASHBOARD_VIEW.MY_DAY'), 8),
    ring('week', text('DASHBOARD_VIEW.MY_WEEK'), 10),
    {
      uuid: createUUID(),
      type: widgetTypes.projects,
      title: text('LISTS', { listType: 'project' }),
      columns: 5,
      height: 270,
      offsetColumns: 0,
      offsetTop: 420,
      settings: { aggregateBy: 'count' },
    },
    {
      uuid: createUUID(),
      type: widgetTypes.chart,
      title: text('TASK_STATUS_BY_LIST'),
      columns: 4,
      height: 480,
      offsetColumns: 8,
      offsetTop: 210,
      settings: {
        ...ofAllLists,
        groupByLevel1ElementKey: 'listId',
        groupByLevel2ElementKey: 'taskStatus',
        aggregateByKey: 'count',
        virtualFilterTree: {},
        chartTypeKey: 'bar',
        showLegend: false,
      },
    },
  ]
}

/** Home with widgets. They are the person's own, and follow to every device. */
export const DashboardHome = component('tavrikUserDashboard', (_, scope) => {
  const selection = scope.service('SelectedOrganizationService')
  const authentication = scope.service('AuthenticationService')
  const homeScreens = scope.service('HomeScreenService')
  const { migrateWidgets } = scope.service('WidgetService')
  const dialogs = scope.service('TavrikUiDialogService')
  const now$ = followNow(scope)
  const today$ = scope.ComputedObservableValue(() =>
    upperFirst(
      new Intl.DateTimeFormat(getLocale(), {
        ...(tavrikIsOnMobilePhone
          ? { weekday: 'short', day: 'numeric', month: 'short' }
          : { weekday: 'long', day: 'numeric', month: 'long' }),
        // The widgets below count their days there, too.
        timeZone: authentication.getTimezone(),
      }).format(now$.getValue()),
    ),
  )
  const greeting$ = followGreeting(scope)

  // The same ones for as long as the screen lives, but for their titles, which follow the language.
  let usual: readonly WidgetRecord[] | undefined
  const uuid = authentication.currentUser?.uuid ?? createUUID()
  const stored$ = scope.DistinctObservableValue((): readonly WidgetRecord[] => {
    const stored = authentication.userSettings$.getValue().projectsDashboardWidgets
    if (stored) return migrateWidgets(stored)
    const inLanguage = makeUsual(uuid, makeDefaultWidgets())
    if (!isEqual(usual, inLanguage)) usual = inLanguage
    return usual as readonly WidgetRecord[]
  })
  const dashboard = openManyListsDashboard(scope, {
    lists$: selection.lists$,
    organizationId$: scope.ComputedObservableValue(() =>
      selection.isAllOrganizationsEnabled() ? null : selection.selectedOrganizationId$.getValue(),
    ),
    canEdit$: ObservableValue(true),
  })
  const host = openDashboardHost(scope, {
    dashboard,
    stored$,
    save: (widgets, before) =>
      void authentication.updateUserSettings(
        { changedWidgets: findWidgetChanges(before, widgets), ...(usual && { usualWidgets: usual }) },
        { addToUndoStack: true },
      ),
    alwaysCompact$: ObservableValue(true),
    isFixed$: ObservableValue(false),
  })
  const offersClassic = homeScreens.shouldOfferClassicHomeScreen()
  const showFolders = () => void homeScreens.setUseClassHomeScreen(true)
  const addWidget = () => void host.addWidget()
  /** A folder at the top has no other one whose menu leads to it. */
  const items = (): MenuItems => [
    ...host.items(),
    'line',
    {
      title: text('PLACES.OPEN_ARCHIVE'),
      icon: 'history',
      onPress: () => void dialogs.show('WorkspaceArchiveDialog'),
    },
  ]
  /** Beside four buttons a phone has no room for the day. */
  const itemsOfPhone = (): MenuItems => [
    offersClassic && { title: text('WIDGETS.HOME.CLASSIC'), icon: 'folders', onPress: showFolders },
    { title: text('ADD_WIDGET'), icon: 'layout-grid-add', onPress: addWidget },
    'line',
    ...items(),
  ]

  return () => (
    <main class="tavrik-dashboard-screen">
      <NavigationBar title={today$.getValue()}>
        {offersClassic && !tavrikIsOnMobilePhone && (
          <Button kind="quiet" icon="folders" onPress={showFolders}>
            <span class="ui-word">{text('WIDGETS.HOME.CLASSIC')}</span>
          </Button>
        )}
        {!tavrikIsOnMobilePhone && (
          <Button kind="quiet" icon="layout-grid-add" onPress={addWidget}>
            <span class="ui-word">{text('ADD_WIDGET')}</span>
          </Button>
        )}
        <MenuToggle items={tavrikIsOnMobilePhone ? itemsOfPhone : items} heading={text('NAVIGATION.MORE')}>
          <Button kind="quiet" icon="dots" label={text('NAVIGATION.MORE')} />
        </MenuToggle>
        <Button kind="primary" icon="plus" onPress={() => void dialogs.show('CreateResourceDialog')}>
          <span class="ui-word">{text('BUTTONS.CREATE')}</span>
        </Button>
      </NavigationBar>
      {!tavrikIsOnMobilePhone && (
        <TavPortal to={navigationBarRegions.title}>
          {() => (
            <>
              <h1 class="ui-bar__title ui-truncate" dir="auto">
                {greeting$.getValue()}
              </h1>
              <span class="tavrik-dashboard-home__date ui-meta ui-truncate">{today$.getValue()}</span>
            </>
          )}
        </TavPortal>
      )}
      <DashboardWidgets host={host} name="dashboard-home" fillsWindow />
    </main>
  )
})
