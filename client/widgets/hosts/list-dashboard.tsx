import { throttle } from 'es-toolkit'
import { component, ignoreCancel, ObservableValue, peek, text } from '#client/core'
import { followEntryCounts, type ListViewProps } from '#client/lists'
import { Button, load, MenuToggle, partialResult } from '#client/ui'
import type { FilterTree } from '#contract/entries'
import { combineFilterTrees } from '#shared/filters/filter-tree'
import { makeUsual } from '../framework/arrangement'
import type { Dashboard, WidgetRecord } from '../framework/widgets'
import { openDashboardHost } from './dashboard-host'
import { DashboardWidgets } from './dashboard-widgets'
import { createEntriesInDialog } from './new-entries'

/** The dashboard of one list: charts of what its filter leaves, and notes. */
export const ListDashboard = component<ListViewProps>('tavrikWidgetsView', ({ context$ }, scope) => {
  const context = peek(context$)
  const { list$, listElements$, filterTree$, view } = context
  const appConfig = scope.service('appConfig')
  const store = scope.service('TavrikStore')
  const dialogs = scope.service('TavrikUiDialogService')
  const { hasPermissionsInResource } = scope.service('UserAccessService')
  const authentication = scope.service('AuthenticationService')
  const listId = peek(list$).id
  const canEdit$ = scope.ComputedObservableValue(
    () => !authentication.isGuest() && hasPermissionsInResource({ listId, permissions: ['updateListViews'] }),
  )
  followEntryCounts(scope, context)
  createEntriesInDialog(scope, context, { openCreatedEntry: false })
  const save = (settings: Record<string, unknown>) => {
    view.extendSettings(settings)
    void view.save()
  }

  // Beside the charts: the entries behind one of their parts.
  const panelFilter$ = ObservableValue<FilterTree | null>(null)
  let panelScope = scope.child('panel')
  function openPanel(): void {
    panelScope = scope.child('panel')
    const entries = load(panelScope, [filterTree$, panelFilter$], async (ofList, ofPart) => {
      const filter = combineFilterTrees(ofList, ofPart)
      return (await store.globalEntries().loadAll({ sources: [{ listId, filter }] })).listEntries
    })
    const reloadSoon = throttle(entries.reload, 300)
    panelScope.own(reloadSoon.cancel)
    panelScope.own(store.entries({ listId }).subscribe(reloadSoon))
    const panel = dialogs.createDialog('EntriesSidepanel', { list: peek(list$), entries, filter$: panelFilter$ })
    panelScope.own(() => void panel.cancel())
    void panel
      .open()
      .catch(ignoreCancel)
      .finally(() => panelScope.end())
  }
  panelScope.end()

  const dashboard: Dashboard = {
    scope: 'listView',
    lists$: scope.ComputedObservableValue([list$], list => [list]),
    fields$: scope.ComputedObservableValue([listElements$], elements => partialResult({ [listId]: elements })),
    virtualElements$: ObservableValue(null),
    filterTree$,
    workspaceId$: scope.ComputedObservableValue([list$], ({ workspaceId }) => workspaceId),
    defaultSourceFilter$: ObservableValue(null),
    canEdit$,
    showEntries({ filter }) {
      panelFilter$.setValue(filter)
      if (panelScope.isEnded) openPanel()
    },
  }

  let usual: readonly WidgetRecord[] | undefined
  const alwaysCompact$ = scope.ComputedObservableValue(() => view.settings$.getValue().alwaysCompact !== false)
  const isFixed$ = scope.ComputedObservableValue(() => view.settings$.getValue().readOnlyGrid === true)
  const host = openDashboardHost(scope, {
    dashboard,
    stored$: scope.DistinctObservableValue((): readonly WidgetRecord[] => {
      const { widgets } = view.settings$.getValue()
      if (Array.isArray(widgets)) return widgets
      const given = { list: peek(list$), listElements: peek(listElements$) }
      usual ??= makeUsual(view.uuid, appConfig.getInContext('defaultListDashboardWidgets', given) ?? [])
      view.usualWidgets = [...usual]
      return usual
    }),
    alwaysCompact$,
    isFixed$,
    save: widgets => save({ widgets }),
    toggles: {
      alwaysCompact() {
        const alwaysCompact = !peek(alwaysCompact$)
        save({ alwaysCompact })
        if (alwaysCompact) host.arrangement.compact()
      },
      fixed: () => save({ readOnlyGrid: !peek(isFixed$) }),
    },
  })
  return () => (
    <div class="tavrik-dashboard-screen tavrik-list-dashboard">
      {canEdit$.getValue() && (
        <div class="tavrik-list-dashboard__bar">
          <Button kind="quiet" icon="layout-grid-add" onPress={() => void host.addWidget()}>
            {text('ADD_WIDGET')}
          </Button>
          <MenuToggle items={host.items} heading={text('WIDGETS.ARRANGE')}>
            <Button kind="quiet" icon="dots" label={text('WIDGETS.ARRANGE')} />
          </MenuToggle>
        </div>
      )}
      <DashboardWidgets host={host} name={`list-dashboard-${view.uuid}`} />
    </div>
  )
})
