import type { Services } from '#client/core'
import { listOrWorkspaceIdOf } from '#shared/places/list-or-workspace'

/** What can be done with a comment, whether it stands in a list or in a workspace. */
export function commentAccessor(
  store: Services['TavrikStore'],
  { uuid, ...given }: { uuid: string } & Parameters<typeof listOrWorkspaceIdOf>[0],
) {
  const place = listOrWorkspaceIdOf(given)
  return 'listId' in place
    ? store.activity({ listId: place.listId, uuid })
    : store.workspaceActivity({ workspaceId: place.workspaceId, uuid })
}
