/** From which lists and workspaces a gallery over many draws its files. */
import type { List, Workspace } from '#contract/lists'
import { applySourceFilterToLists, buildWorkspaceIdToPath, type SourceFilter } from '#shared/filters/source-filter'

/** Those that can hold files or lists. */
const selectable: readonly (string | undefined)[] = [
  'folder',
  'groupChat',
  'privateChat',
  'notebook',
  'document',
  'agency',
]

export interface FileSources {
  workspaces: readonly Workspace[]
  lists: readonly List[]
}

/** `organizationId`: of a view that belongs to a workspace. A user's own view draws on all organizations. */
export function findFileSources(
  all: readonly Workspace[],
  sourceFilter: SourceFilter | null | undefined,
  organizationId?: number | null,
): FileSources {
  const workspaces = all.filter(
    workspace =>
      selectable.includes(workspace.resourceType) && (!organizationId || workspace.organizationId === organizationId),
  )
  const paths = buildWorkspaceIdToPath(workspaces)
  const pathOf = ({ id }: Workspace) => paths.get(id ?? 0) ?? []
  const isNamed = (workspace: Workspace) =>
    pathOf(workspace).some(id => sourceFilter?.workspaceIds?.includes(id)) ||
    Boolean(workspace.organizationId && sourceFilter?.organizationIds?.includes(workspace.organizationId))
  return {
    workspaces: sourceFilter
      ? workspaces.filter(workspace => isNamed(workspace) === (sourceFilter.mode === 'allowList'))
      : workspaces,
    lists: workspaces.flatMap(workspace =>
      applySourceFilterToLists({
        lists: (workspace.lists ?? []).filter(({ isBuilding }) => !isBuilding),
        workspacePath: pathOf(workspace),
        organizationId: workspace.organizationId,
        sourceFilter,
      }),
    ),
  }
}
