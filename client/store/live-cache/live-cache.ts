/**
 * `WorkspacesAndListsLiveCache`: the workspaces that this person sees, each with its lists, always current and in their
 * own order.
 * Members that begin with "all" hold those of every app, the others what this app shows. What it lacks it asks the
 * server for.
 * A drawing that reads one of them, or calls what answers at once, follows it.
 */
import { sortBy, unionBy, uniq } from 'es-toolkit'
import { type Needs, type Observable, peek, Scope } from '#client/core'
import type { List, Workspace } from '#contract/lists'
import { TavrikError } from '#shared/errors/errors'
import { isWorkspaceFolder } from '#shared/lists/resource-types'
import { hasPermissions, type Permission } from '#shared/people/roles'
import { holdWorkspaces } from './held-workspaces'
import { buildNestedWorkspaces, byId, getSortCriteriaForWorkspaces, lineageOf, withDescendants } from './workspace-tree'

export type WorkspacesAndListsLiveCache = ReturnType<typeof makeLiveCache>

declare module '#client/core' {
  interface Services {
    WorkspacesAndListsLiveCache: WorkspacesAndListsLiveCache
  }
}

/** A record has to match all that are given. */
interface FindParams {
  id?: number
  uuid?: string
  shortId?: string
}
const identifierOf = ({ id, uuid, shortId }: FindParams) => id ?? uuid ?? shortId
const matching = (wanted: FindParams) => (record: FindParams) =>
  (['id', 'uuid', 'shortId'] as const).every(name => wanted[name] === undefined || wanted[name] === record[name])
const listsOf = (workspaces: readonly Workspace[]): readonly List[] =>
  workspaces.flatMap(({ lists }) => lists?.filter(Boolean) ?? [])
const byUuid = ({ uuid }: { uuid: string }) => uuid

export const liveCacheNeeds = [
  'TavrikStore',
  'AuthenticationService',
  'ApplicationEventBus',
  'AppRules',
  'ListModelService',
  'WorkspaceModelService',
] as const

export function makeLiveCache(needed: Needs<(typeof liveCacheNeeds)[number]>) {
  const { TavrikStore, AuthenticationService, AppRules, ListModelService, WorkspaceModelService } = needed
  const scope = new Scope('WorkspacesAndListsLiveCache')
  const held = holdWorkspaces(scope, needed)
  const derive = <From, To>(source$: Observable<From>, compute: (value: From) => To) =>
    scope.ComputedObservableValue(() => compute(source$.getValue()))

  const sortedIds$ = scope.DistinctObservableValue(() => AuthenticationService.getUserSettings().sortedWorkspaceIds)
  const allWorkspaces$: Observable<readonly Workspace[]> = derive(held.workspaces$, all =>
    sortBy(all, getSortCriteriaForWorkspaces(sortedIds$.getValue())),
  )
  const workspaces$ = derive(
    allWorkspaces$,
    workspaces => AppRules.filterWorkspacesWithListsForApp({ workspaces }) as readonly Workspace[],
  )
  const allLists$ = derive(allWorkspaces$, listsOf)
  const lists$ = derive(workspaces$, listsOf)
  const allWorkspacesById$ = derive(allWorkspaces$, byId)
  const workspacesById$ = derive(workspaces$, byId)
  const allListsById$ = derive(allLists$, byId)
  const listsById$ = derive(lists$, byId)

  /** Open to everybody, and none of this person's own. */
  let publicWorkspaces: readonly Workspace[] = []
  let publicLists: readonly List[] = []
  function keepPublic(lists: readonly List[]): void {
    publicLists = unionBy(lists, publicLists, byUuid).filter(({ isPublic }) => isPublic)
  }

  async function getWorkspace(findParams: FindParams, { loadIfNotInCache = true } = {}): Promise<Workspace> {
    const identifier = identifierOf(findParams)
    if (identifier === undefined) throw new TavrikError('NOT_FOUND')
    await held.whenLoaded()
    const known = [...peek(allWorkspaces$), ...publicWorkspaces].find(matching(findParams))
    if (known) return known
    if (!loadIfNotInCache) throw new TavrikError('NOT_FOUND')
    console.info('Workspace is not cached, loading it...', identifier)
    const loaded = await WorkspaceModelService.getWorkspace(identifier)
    const workspace = { ...loaded, lists: await WorkspaceModelService.getListsForWorkspace(loaded.id ?? identifier) }
    keepPublic(workspace.lists)
    if (workspace.lists.some(({ isPublic }) => isPublic))
      publicWorkspaces = unionBy([workspace], publicWorkspaces, byUuid)
    return workspace
  }

  function getList(findParams: FindParams, options?: { loadIfNotInCache?: true; forceReload?: boolean }): Promise<List>
  function getList(findParams: FindParams, options: { loadIfNotInCache: boolean }): Promise<List | undefined>
  async function getList(
    findParams: FindParams,
    { loadIfNotInCache = true, forceReload = false } = {},
  ): Promise<List | undefined> {
    const identifier = identifierOf(findParams)
    if (identifier === undefined) throw new TavrikError('NOT_FOUND')
    if (!forceReload) {
      await held.whenLoaded()
      const known = [...peek(allLists$), ...(loadIfNotInCache ? publicLists : [])].find(matching(findParams))
      if (known || !loadIfNotInCache) return known
      console.info('List is not cached. Loading it...', identifier)
    }
    const list = await ListModelService.getList(identifier)
    keepPublic([list])
    return list
  }

  const getWorkspacesWithLists = () => held.whenLoaded().then(() => peek(workspaces$))

  /**
   * A role holds for what lies in its workspace too. Until the roles are known nothing is left out: the server has the
   * last word.
   */
  function getWorkspacesWithPermissions({
    permissions = [],
  }: {
    permissions?: readonly Permission[]
  } = {}): readonly Workspace[] {
    const roles = held.roles$.getValue()
    const known = workspacesById$.getValue()
    if (!roles) return workspaces$.getValue()
    const roleIn = (workspace: Workspace) =>
      lineageOf(workspace, known)
        .map(({ id = Number.NaN }) => roles[id])
        .find(Boolean)
    return workspaces$.getValue().filter(workspace => hasPermissions(roleIn(workspace), permissions))
  }

  const getOrganizationIdForWorkspace = ({ workspaceId }: { workspaceId: number }) =>
    workspacesById$.getValue()[workspaceId]?.organizationId

  return {
    /** No load is under way after this. */
    whenLoaded: held.whenLoaded,
    isLoading$: held.isLoading$,
    /** Why the last load failed. What is held may then be less than there is, and `reload` asks again. */
    failure$: held.failure$,
    reload: held.reload,
    allWorkspaces$,
    allWorkspacesById$,
    allLists$,
    allListsById$,
    workspaces$,
    workspacesById$,
    lists$,
    listsById$,
    onChange: (observer: (workspaces: readonly Workspace[]) => void) => allWorkspaces$.onChange(observer),

    getWorkspace,
    getList,
    getWorkspacesWithLists,
    async getLists({ includePublicLists = false } = {}): Promise<readonly List[]> {
      return unionBy(listsOf(await getWorkspacesWithLists()), includePublicLists ? publicLists : [], byUuid)
    },
    getWorkspacesWithPermissions,
    getWorkspacesInWhichWeCanCreateLists: () =>
      getWorkspacesWithPermissions({ permissions: ['createListsInWorkspace'] }).filter(isWorkspaceFolder),
    getOrganizationIdForWorkspace,
    getOrganizationIdForList({ listId }: { listId: number }): number | null | undefined {
      const list = listsById$.getValue()[listId]
      return list ? getOrganizationIdForWorkspace(list) : null
    },

    getSortCriteriaForWorkspaces,
    buildNestedWorkspaces,
    getWorkspaceAndDescendents({ workspaceId }: { workspaceId: number }): Workspace[] {
      const top = workspacesById$.getValue()[workspaceId]
      return top ? withDescendants(top, workspaces$.getValue()) : []
    },
    /** "Studio / Clients / Invoices" */
    stringifyResourcePathForList({ listId }: { listId: number }): string {
      const list = allListsById$.getValue()[listId]
      const known = allWorkspacesById$.getValue()
      const path = list ? [list, ...lineageOf(known[list.workspaceId], known)].reverse() : []
      return path.map(({ name }) => name).join(' / ')
    },

    async deprecateList(findParams: FindParams) {
      const { id } = await getList(findParams)
      return TavrikStore.dispatch(TavrikStore.list({ id: id }).deprecate())
    },
    /** Those that are not named keep their order, behind the named ones. */
    reorderTopLevelWorkspaces(
      first: readonly number[],
      options: { addToUndoStack?: boolean; undoAs?: { step: string } } = {},
    ) {
      const sortedWorkspaceIds = uniq([...first, ...(peek(sortedIds$) ?? [])]).filter(
        id => peek(allWorkspacesById$)[id],
      )
      return AuthenticationService.updateUserSettings({ sortedWorkspaceIds }, { addToUndoStack: true, ...options })
    },
  }
}
