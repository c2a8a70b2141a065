/** Where lists and workspaces lie, and where they can go. */
import type { Injector } from '#client/core'
import type { List, Workspace } from '#contract/lists'
import { isWorkspaceFolder, isWorkspacePrivateChat } from '#shared/lists/resource-types'
import { findBranch } from '#shared/places/tree'

/** "Studio / Clients". Parents come from outside: the walk ends also in a circle. */
export function pathOfWorkspace(
  workspace: Workspace | undefined,
  known: Readonly<Partial<Record<number, Workspace>>>,
): string {
  const path: Workspace[] = []
  for (let each = workspace; each && !path.includes(each); each = known[each.parentWorkspaceId ?? Number.NaN])
    path.unshift(each)
  return path.map(({ name }) => name).join(' / ')
}

export const findTargetsForList = (injector: Injector, { workspaceId }: List): readonly Workspace[] =>
  injector
    .get('WorkspacesAndListsLiveCache')
    .getWorkspacesInWhichWeCanCreateLists()
    .filter(({ id }) => id !== workspaceId)

/** Null is the top level. Nothing goes into itself, however deep. */
export function findTargetsForWorkspace(injector: Injector, workspace: Workspace): readonly (Workspace | null)[] {
  if (isWorkspacePrivateChat(workspace)) return []
  const cache = injector.get('WorkspacesAndListsLiveCache')
  const branch = findBranch(cache.allWorkspaces$.getValue(), workspace.id)
  const folders = cache
    .getWorkspacesWithPermissions({ permissions: ['moveWorkspaceToAnotherWorkspace', 'createWorkspaceInWorkspace'] })
    .filter(folder => isWorkspaceFolder(folder) && !branch.has(folder.id) && folder.id !== workspace.parentWorkspaceId)
  return workspace.parentWorkspaceId ? [null, ...folders] : folders
}
