/** `UserViewSourceSelectionService`: from which lists a view over many lists draws its entries. */
import type { Needs } from '#client/core'
import type { List } from '#contract/lists'
import {
  applySourceFilterToLists,
  buildWorkspaceIdToPath,
  isSourceFilterEmpty,
  type SourceFilter,
} from '#shared/filters/source-filter'
import { isListSomeKindOfTaskList } from '#shared/lists/resource-types'
import { type ViewType, viewTypes } from '#shared/views/view-types'

export type UserViewSourceSelectionService = ReturnType<typeof makeSourceSelectionService>

declare module '#client/core' {
  interface Services {
    UserViewSourceSelectionService: UserViewSourceSelectionService
  }
}

interface ViewOfLists {
  id?: number
  type: ViewType
  workspaceId?: number
  settings?: Readonly<Record<string, unknown>> | null
}
type Lists = readonly List[] | null | undefined

const viewsOfTasks: ReadonlySet<ViewType> = new Set([
  viewTypes.USER_ALL,
  viewTypes.USER_TODAY,
  viewTypes.USER_AGENDA,
  viewTypes.USER_DONE,
  viewTypes.USER_KANBAN,
  viewTypes.USER_RESOURCE_PLANNING,
  viewTypes.USER_GROUPED_BAR_CHART,
  viewTypes.USER_GROUPED_PIE_CHART,
  viewTypes.USER_ASSIGNMENTS,
])

const modes = [
  { id: 'denyList', translateId: 'PERSONAL_VIEWS.SOURCES.ALL' },
  { id: 'allowList', translateId: 'PERSONAL_VIEWS.SOURCES.SELECTED' },
] as const satisfies readonly { id: SourceFilter['mode']; translateId: string }[]

export const sourceSelectionNeeds = ['WorkspacesAndListsLiveCache', 'SelectedOrganizationService'] as const

/** Asked inside a drawing or a computed value, the answers follow the workspaces. */
export function makeSourceSelectionService({
  WorkspacesAndListsLiveCache,
  SelectedOrganizationService,
}: Needs<(typeof sourceSelectionNeeds)[number]>) {
  const getDefaultSourceFilter = (): Required<SourceFilter> => ({
    mode: 'denyList',
    listIds: [],
    workspaceIds: [],
    organizationIds: [],
  })

  function filterListsThatMatchSourceFilter({
    lists,
    sourceFilter,
  }: {
    lists: Lists
    sourceFilter?: SourceFilter | null
  }): readonly List[] {
    if (!lists) return []
    if (isSourceFilterEmpty(sourceFilter)) return lists
    const paths = buildWorkspaceIdToPath(WorkspacesAndListsLiveCache.allWorkspaces$.getValue())
    const workspaces = WorkspacesAndListsLiveCache.allWorkspacesById$.getValue()
    return lists.filter(
      list =>
        applySourceFilterToLists({
          lists: [list],
          workspacePath: paths.get(list.workspaceId) ?? [],
          organizationId: workspaces[list.workspaceId]?.organizationId,
          sourceFilter,
        }).length,
    )
  }

  const sourceFilterOf = ({ settings }: Pick<ViewOfLists, 'settings'>) =>
    settings?.sourceFilter as SourceFilter | undefined

  return {
    modes,
    getDefaultSourceFilter,
    filterListsThatMatchSourceFilter,
    filterListsThatMatchSourceFilterInView: ({ lists, view }: { lists: Lists; view: Pick<ViewOfLists, 'settings'> }) =>
      filterListsThatMatchSourceFilter({ lists, sourceFilter: sourceFilterOf(view) }),

    /** Those that the view may draw on at all. */
    filterAvailableListsForUserView({ lists, view }: { lists: Lists; view: ViewOfLists }): readonly List[] {
      const fitting = viewsOfTasks.has(view.type) ? (lists ?? []).filter(isListSomeKindOfTaskList) : (lists ?? [])
      if (!fitting.length || SelectedOrganizationService.isAllOrganizationsEnabled()) return fitting
      const workspaces = WorkspacesAndListsLiveCache.allWorkspacesById$.getValue()
      const organizationId =
        view.workspaceId === undefined
          ? SelectedOrganizationService.selectedOrganizationId$.getValue()
          : workspaces[view.workspaceId]?.organizationId
      if (organizationId === undefined || organizationId === null) {
        console.error(
          'UserViewSourceSelectionService.filterAvailableListsForUserView: No organization found. View: ',
          view.id,
        )
        return []
      }
      return fitting.filter(({ workspaceId }) => workspaces[workspaceId]?.organizationId === organizationId)
    },
  }
}
