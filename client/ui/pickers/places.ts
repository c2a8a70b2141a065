import { type Load, load, type Scope } from '#client/core'
import type { Workspace } from '#contract/lists'

/** The given ones, else all that this person sees. A failure shows as one, and Try again asks the store anew. */
export function loadWorkspaces(
  scope: Scope,
  given?: () => readonly Workspace[] | Promise<readonly Workspace[]>,
): Load<readonly Workspace[]> {
  return load(scope, async () => {
    if (given) return given()
    const cache = scope.service('WorkspacesAndListsLiveCache')
    if (cache.failure$.getValue()) await cache.reload()
    const workspaces = await cache.getWorkspacesWithLists()
    const failure = cache.failure$.getValue()
    if (failure && !workspaces.length) throw failure
    return workspaces
  })
}
