import { isWorkspaceFolder } from '#shared/lists/resource-types'
import { workspaceOf } from '../lists/changing'
import { readWorkspacesWithLists } from '../lists/workspaces'
import { findRight, permits, workspaceTarget } from '../rights/rights'
import type { AnyCall, RouteCall } from '../routes'
import { translatorFor } from '../texts'

type Call = Pick<AnyCall, 'database' | 'caller' | 'act'> &
  Pick<RouteCall<'POST workspaces/:workspaceAllId/lists/import/csv'>, 'path' | 'user'>

/**
 * The workspace into which an import leads. `default` is for whoever has not chosen one: their own first folder, or a
 * new one.
 */
export async function getFolder(call: Call): Promise<number> {
  const { database, path, user, act } = call
  if (path.workspaceAllId !== 'default') return workspaceOf(call).id
  const found = readWorkspacesWithLists(database, call.caller).find(
    workspace =>
      isWorkspaceFolder(workspace) &&
      workspace.created_by === user.id &&
      permits(findRight(call, workspaceTarget(workspace.id)), 'createListsInWorkspace'),
  )
  return (
    found?.id ?? (await act('CREATE_WORKSPACE', {}, { name: translatorFor(user)('FIRST_LISTS.IMPORTED_FOLDER') })).id
  )
}
