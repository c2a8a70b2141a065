import { component, peek, text } from '#client/core'
import { openPersonalView, type PersonalViewProps, ViewFrame } from '#client/personal-views'
import type { SourceFilter } from '#shared/filters/source-filter'
import { makeUsual } from '../framework/arrangement'
import type { WidgetRecord } from '../framework/widgets'
import { openDashboardHost } from './dashboard-host'
import { DashboardWidgets } from './dashboard-widgets'
import { openManyListsDashboard } from './open-dashboard'

/** A dashboard among somebody's personal views, or in a workspace for all who have a part in it. */
export const UserWidgetsView = component<PersonalViewProps>('tavrikUserWidgetsView', ({ initialView$ }, scope) => {
  const frame = openPersonalView(scope, peek(initialView$))
  const { settings$, saveSettings, view, selectableLists$ } = frame
  const appConfig = scope.service('appConfig')
  const { migrateWidgets } = scope.service('WidgetService')
  const { getDefaultSourceFilter } = scope.service('UserViewSourceSelectionService')
  const { hasPermissionsInResource } = scope.service('UserAccessService')
  const selection = scope.service('SelectedOrganizationService')
  const { allWorkspacesById$ } = scope.service('WorkspacesAndListsLiveCache')
  const workspace$ = scope.ComputedObservableValue(() => allWorkspacesById$.getValue()[view.workspaceId ?? -1])
  const canEdit$ = scope.ComputedObservableValue(() => {
    const { workspaceId } = view
    return workspaceId === undefined || hasPermissionsInResource({ workspaceId, permissions: ['updateWorkspaceViews'] })
  })

  // The same ones for as long as the screen lives.
  let usual: readonly WidgetRecord[] | undefined
  const stored$ = scope.DistinctObservableValue((): readonly WidgetRecord[] => {
    const stored = settings$.getValue().widgets
    if (Array.isArray(stored)) return migrateWidgets(stored)
    usual ??= makeUsual(view.uuid, appConfig.getInContext('defaultUserDashboardWidgets', { view }) ?? [])
    view.usualWidgets = [...usual]
    return usual
  })
  const isFixed$ = scope.ComputedObservableValue(
    () => !canEdit$.getValue() || settings$.getValue().readOnlyGrid === true,
  )
  const alwaysCompact$ = scope.ComputedObservableValue(
    () => canEdit$.getValue() && settings$.getValue().alwaysCompact !== false,
  )
  const dashboard = openManyListsDashboard(scope, {
    lists$: selectableLists$,
    workspace$,
    canEdit$,
    organizationId$: scope.ComputedObservableValue(
      () =>
        workspace$.getValue()?.organizationId ??
        (selection.isAllOrganizationsEnabled() ? null : selection.selectedOrganizationId$.getValue()),
    ),
    defaultSourceFilter$: scope.DistinctObservableValue(
      () => (settings$.getValue().sourceFilter as SourceFilter | undefined) ?? getDefaultSourceFilter(),
    ),
  })
  const host = openDashboardHost(scope, {
    dashboard,
    stored$,
    alwaysCompact$,
    isFixed$,
    save: widgets => saveSettings({ widgets }),
    toggles: {
      alwaysCompact() {
        const alwaysCompact = !peek(alwaysCompact$)
        saveSettings({ alwaysCompact })
        if (alwaysCompact) host.arrangement.compact()
      },
      fixed: () => saveSettings({ readOnlyGrid: !peek(isFixed$) }),
    },
  })
  return () => (
    <ViewFrame
      frame={frame}
      hasFilter={false}
      tools={() =>
        canEdit$.getValue()
          ? [{ key: 'add', icon: 'layout-grid-add', text: text('ADD_WIDGET'), onPress: () => void host.addWidget() }]
          : []
      }
      menu={() => (canEdit$.getValue() ? host.items() : [])}
    >
      <div class="tavrik-dashboard-screen tavrik-list-dashboard">
        <DashboardWidgets host={host} name={`dashboard-${view.uuid}`} />
      </div>
    </ViewFrame>
  )
})
