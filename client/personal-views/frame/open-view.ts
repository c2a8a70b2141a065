/** What every view over many lists begins with: its settings, the lists that it draws from, and its filter. */
import { pick } from 'es-toolkit'
import { type Observable, peek, type Scope, type Services } from '#client/core'
import type { FilterTree } from '#contract/entries'
import type { List, ListElement } from '#contract/lists'
import type { SavedView, UserView, WorkspaceView } from '#contract/views'
import type { Zone } from '#shared/dates/zones'
import type { FilterTerm } from '#shared/filters/filter-tree'
import { makeFilterTreeBuilder } from '#shared/filters/filter-tree-builder'
import type { ConvertibleRole } from '#shared/lists/element-schema'
import { getTaskData } from '#shared/tasks/tasks'
import type { FieldsOfList } from '../entries/grouped-entries'
import { type UserViewFilter, UserViewFilterLogic } from '../virtual/user-view-filter-logic'
import { concretizeVirtualElement, type VirtualElement } from '../virtual/virtual-elements'

export type ViewModel = InstanceType<Services['ViewModel']>
export interface PersonalViewProps {
  initialView: UserView | WorkspaceView
}

export interface PersonalView {
  view: ViewModel
  settings$: ViewModel['settings$']
  saveSettings(settings: Record<string, unknown>): void
  /** Those that the view may draw from, and those that it does. */
  selectableLists$: Observable<readonly List[]>
  lists$: Observable<readonly List[]>
  filter: UserViewFilter
  virtualElements$: Observable<readonly VirtualElement[] | null>
  isReady$: Observable<boolean>
  /** Undefined where the app has no such field, or the list. */
  findElement(role: ConvertibleRole, listElements: readonly ListElement[]): ListElement | undefined
  /** The terms, and what the user filters by. */
  buildFilterTree(terms: readonly FilterTerm[], listElements: readonly ListElement[]): FilterTree
}

export function openPersonalView(scope: Scope, initialView: UserView | WorkspaceView): PersonalView {
  const ViewModel = scope.service('ViewModel')
  const sources = scope.service('UserViewSourceSelectionService')
  const virtual = scope.service('VirtualElementsService')
  const bar = scope.service('NavigationBarParameterService')
  const { lists$ } = scope.service('WorkspacesAndListsLiveCache')
  const urls = scope.service('TavrikUrlService')
  const view = new ViewModel(initialView)
  scope.own(view.onChange(() => {}))
  bar.updateParams({ view, ...(view.workspaceId === undefined && { title: () => view.name }) })
  leaveWhenArchived()

  /** By this user or by somebody else. In a workspace the next of its views takes its place. */
  function leaveWhenArchived(): void {
    const store = scope.service('TavrikStore')
    const { allWorkspacesById$ } = scope.service('WorkspacesAndListsLiveCache')
    const { workspaceId } = view
    const views = workspaceId === undefined ? store.userViews() : store.workspaceViews({ workspaceId })
    const leave = ({
      changed = [],
      removed = [],
    }: {
      changed?: readonly SavedView[]
      removed?: readonly SavedView[]
    }) => {
      const gone = [...removed, ...changed.filter(({ deprecated_at }) => deprecated_at)]
      if (!gone.some(({ uuid }) => uuid === view.uuid)) return
      if (workspaceId === undefined) void urls.goToState({ name: 'index' })
      else if (peek(allWorkspacesById$)[workspaceId])
        void urls.goToWorkspaceState({ options: { reload: true, location: 'replace' } })
    }
    scope.own(views.subscribe(leave))
  }

  const { settings$ } = view
  const place = pick(view, ['id', 'type', 'workspaceId'])
  const selectableLists$ = scope.ComputedObservableValue(() =>
    sources.filterAvailableListsForUserView({ lists: lists$.getValue(), view: place }),
  )
  const initialFilterTree = peek(urls.state$).params.filter as FilterTree | null
  const filter = UserViewFilterLogic(scope, { userView: view, initialFilterTree })
  const virtualElements$ = scope.ComputedObservableValue(virtual.getVirtualElements)

  return {
    view,
    settings$,
    selectableLists$,
    filter,
    virtualElements$,
    saveSettings(settings) {
      view.extendSettings(settings)
      void view.save()
    },
    lists$: scope.ComputedObservableValue(() =>
      sources.filterListsThatMatchSourceFilterInView({
        lists: selectableLists$.getValue(),
        view: { settings: settings$.getValue() },
      }),
    ),
    isReady$: scope.ComputedObservableValue(() => virtualElements$.getValue() !== null),
    findElement(role, listElements) {
      const element = virtualElements$.getValue()?.find(({ resourceRole }) => resourceRole === role)
      return element && concretizeVirtualElement(element, listElements)
    },
    buildFilterTree: (terms, listElements) =>
      makeFilterTreeBuilder({ listElements }).filterTree({
        terms,
        baseTree: virtual.concretizeVirtualFilterTree({
          virtualFilterTree: filter.debouncedVirtualFilterTree$.getValue(),
          virtualElements: virtualElements$.getValue() ?? [],
          listElements,
        }),
      }),
  }
}

/** Whether the user may name and archive a view: one of their own, or one that is shared with them as editor. */
export function makeViewRights(scope: Scope) {
  const { isGuest, currentUser$ } = scope.service('AuthenticationService')
  const { hasPermissionsInResource } = scope.service('UserAccessService')
  return ({ userId, workspaceId }: Pick<WorkspaceView, 'userId'> & { workspaceId?: number }): boolean =>
    !isGuest() &&
    (workspaceId === undefined ||
      userId === currentUser$.getValue()?.id ||
      hasPermissionsInResource({ workspaceId, permissions: ['updateWorkspaceViews'] }))
}

/** Undefined for a list without tasks. */
export function doneTerm({ list, listElements }: FieldsOfList, isDone: boolean): FilterTerm | undefined {
  const tasks = getTaskData({ list, listElements })
  const elementId = tasks?.listElement.id
  const doneId = tasks?.done?.id
  if (elementId === undefined || doneId === undefined) {
    console.warn('Unexpected lack of task data. List:', list.id)
    return undefined
  }
  const { term } = makeFilterTreeBuilder({ listElements })
  return term({ elementId, modus: 'equals', negated: !isDone, value: [doneId] })
}

/** Of a range that ends with this day. */
export const endOfDay = (day: number, zone: Zone): string => new Date(zone.startOf(day + 1) - 1).toISOString()
