/**
 * Which lists a personal view or a widget draws its entries from: only the named ones, or all but those.
 * Naming a workspace names every list below it, naming an organization every list in it.
 */

export interface SourceFilter {
  mode: 'allowList' | 'denyList'
  listIds?: readonly number[]
  workspaceIds?: readonly number[]
  organizationIds?: readonly number[]
}
/** Records made here have no id until the server answers; nothing can name them before. */
interface Source {
  id?: number
  isBuilding?: boolean | null
}
interface SourceWorkspace<L extends Source> {
  id?: number
  parentWorkspaceId?: number | null
  organizationId?: number | null
  lists?: readonly L[]
}

const names = (ids: readonly number[] | undefined, id: number | null | undefined): boolean =>
  id != null && Boolean(ids?.includes(id))

/** Of the lists of one workspace. `workspacePath` holds its id and those of all above it. */
export function applySourceFilterToLists<L extends Source>({
  lists,
  workspacePath,
  organizationId,
  sourceFilter,
}: {
  lists: readonly L[]
  workspacePath: readonly number[]
  organizationId?: number | null
  sourceFilter?: SourceFilter | null
}): readonly L[] {
  if (!sourceFilter) return lists
  const { mode, listIds, workspaceIds, organizationIds } = sourceFilter
  if (!mode) {
    console.warn('applySourceFilterToLists: invalid sourceFilter', sourceFilter)
    return lists
  }
  const isPlaceNamed = names(organizationIds, organizationId) || workspacePath.some(id => names(workspaceIds, id))
  return lists.filter(list => !list.isBuilding && (isPlaceNamed || names(listIds, list.id)) === (mode === 'allowList'))
}

/** From each workspace's id to the path that leads up from it: its own id, its parent's, and so on. */
export function buildWorkspaceIdToPath(
  workspaces: readonly { id?: number; parentWorkspaceId?: number | null }[],
): Map<number, number[]> {
  const parents = new Map(workspaces.map(({ id, parentWorkspaceId }) => [id, parentWorkspaceId]))
  const paths = new Map<number, number[]>()
  for (const { id } of workspaces) {
    const path: number[] = []
    for (let at: number | null | undefined = id; at && !path.includes(at); at = parents.get(at)) path.push(at)
    if (id) paths.set(id, path)
  }
  return paths
}

/** Those that pass all filters. */
export function extractListsThatMatchSourceFilters<L extends Source>({
  workspaces,
  sourceFilters,
}: {
  workspaces: readonly SourceWorkspace<L>[]
  sourceFilters: readonly (SourceFilter | null | undefined)[]
}): L[] {
  const paths = buildWorkspaceIdToPath(workspaces)
  return workspaces.flatMap(({ id, organizationId, lists = [] }) => {
    const workspacePath = paths.get(id ?? 0) ?? []
    return sourceFilters.reduce(
      (left, sourceFilter) => applySourceFilterToLists({ lists: left, workspacePath, organizationId, sourceFilter }),
      lists,
    )
  })
}

export const extractListsThatMatchSourceFilter = <L extends Source>({
  workspaces,
  sourceFilter,
}: {
  workspaces: readonly SourceWorkspace<L>[]
  sourceFilter?: SourceFilter | null
}): L[] => extractListsThatMatchSourceFilters({ workspaces, sourceFilters: [sourceFilter] })

/** Whether it leaves out nothing. A filter that allows only what it names does, even when it names nothing. */
export const isSourceFilterEmpty = (filter?: SourceFilter | null): boolean =>
  !filter ||
  (filter.mode !== 'allowList' &&
    !filter.listIds?.length &&
    !filter.workspaceIds?.length &&
    !filter.organizationIds?.length)
