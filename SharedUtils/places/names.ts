import type { List, Workspace } from '#contract/lists'

type FolderWithLists = Pick<Workspace, 'id' | 'name'> & { lists?: readonly Pick<List, 'uuid' | 'name'>[] }

/** Copied folders hold lists of the same names: "Plan (Summer party)". Other lists go by their name alone. */
export function nameWithFolder(
  list: Pick<List, 'uuid' | 'name' | 'workspaceId'>,
  folders: readonly FolderWithLists[],
): string {
  const folder = folders.find(({ id }) => id === list.workspaceId)
  const hasNamesake = folders.some(({ lists = [] }) =>
    lists.some(({ uuid, name }) => name === list.name && uuid !== list.uuid),
  )
  return folder && hasNamesake ? `${list.name} (${folder.name})` : list.name
}
