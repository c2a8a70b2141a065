import type { Workspace } from '#contract/lists'
import { neededRights } from '#contract/rights'
import { giveOwnerAccess } from '../accesses/accesses'
import { type ListChange, readWorkspacesIn } from '../lists/changing'
import { addRecord } from '../lists/records'
import { organizationOfNewWorkspace } from '../organizations/organizations'
import { requireRight, type WriteContext, workspaceTarget } from '../rights/rights'

/** The last in its parent. Whoever makes it owns it. */
export function addWorkspace(
  writing: WriteContext,
  userId: number,
  values: Omit<Workspace, 'id' | 'shortId' | 'sortOrder'>,
): ListChange<Workspace> {
  const { database, now } = writing
  const { parentWorkspaceId } = values
  if (parentWorkspaceId !== null)
    requireRight(writing, workspaceTarget(parentWorkspaceId), neededRights.CREATE_WORKSPACE.workspaceId)
  const siblings = parentWorkspaceId === null ? [] : readWorkspacesIn(database, parentWorkspaceId)
  const workspace = addRecord(database, 'workspaces', {
    settings: {},
    ...values,
    organizationId: organizationOfNewWorkspace(writing, values),
    sortOrder: (siblings.at(-1)?.sortOrder ?? -1) + 1,
    created_by: userId,
    created_at: now,
    updated_at: now,
  })
  const access = giveOwnerAccess(writing, workspaceTarget(workspace.id), userId)
  return {
    result: workspace,
    changes: [
      { resource: 'WORKSPACE', after: workspace },
      { resource: 'ACCESS', after: access },
    ],
  }
}
