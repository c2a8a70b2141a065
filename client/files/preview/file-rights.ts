import type { Scope } from '#client/core'
import type { ListEntry } from '#contract/entries'
import type { StoredFile } from '#contract/files'

/** Whether the user may delete a file: decided by where it lies. */
export async function mayDeleteFile(
  scope: Scope,
  file: StoredFile,
  entry: ListEntry | null | undefined,
): Promise<boolean> {
  const { hasPermissions } = scope.service('TavrikStore').currentUser()
  const { listId, workspaceId } = file
  if (workspaceId !== null) return hasPermissions({ workspaceId, permissions: ['updateWorkspace'] })
  if (entry) return hasPermissions({ listId: entry.listId, permissions: ['deprecateListFiles'] })
  if (listId === null) return false
  const list = await scope
    .service('WorkspacesAndListsLiveCache')
    .getList({ id: listId })
    .catch(() => undefined)
  if (!list) return false
  return hasPermissions({
    listId,
    permissions: list.imageId === file.id ? ['updateList'] : ['deprecateListActivities', 'deprecateListFiles'],
  })
}
