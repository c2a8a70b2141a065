/** Workspaces lie in workspaces. */
import type { PublicUser } from '#contract/accounts'
import type { Workspace } from '#contract/lists'

type Nested = Pick<Workspace, 'id' | 'parentWorkspaceId'>

/** The ids of this workspace and of all below it, each behind its parent. */
export function findBranch(workspaces: readonly Nested[], id: number): Set<number> {
  const ids = new Set([id])
  for (const parentId of ids) for (const each of workspaces) if (each.parentWorkspaceId === parentId) ids.add(each.id)
  return ids
}

/** Nothing goes into itself, however deep. */
export const canMoveWorkspace = (
  workspaces: readonly Nested[],
  id: number,
  parentWorkspaceId: number | null,
): boolean => parentWorkspaceId === null || !findBranch(workspaces, id).has(parentWorkspaceId)

export const getPrivateChatUsers = ({ privateChatUsers }: Pick<Workspace, 'privateChatUsers'>): readonly PublicUser[] =>
  privateChatUsers ?? []
