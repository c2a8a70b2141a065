/**
 * What becomes of the held workspaces when one of them, or a list, comes, changes or goes. What a change leaves alone
 * is shared.
 */
import type { List, Workspace } from '#contract/lists'

export type WorkspacesChange = (held: readonly Workspace[]) => readonly Workspace[]

export const putWorkspace =
  (workspace: Workspace): WorkspacesChange =>
  held =>
    held.some(({ uuid }) => uuid === workspace.uuid)
      ? held.map(each => (each.uuid === workspace.uuid ? { ...workspace, lists: workspace.lists ?? each.lists } : each))
      : [...held, workspace]

export const removeWorkspace =
  ({ uuid }: Workspace): WorkspacesChange =>
  held =>
    held.filter(each => each.uuid !== uuid)

const without = (workspace: Workspace, { uuid }: List): Workspace =>
  workspace.lists?.some(list => list.uuid === uuid)
    ? { ...workspace, lists: workspace.lists.filter(list => list.uuid !== uuid) }
    : workspace

export const removeList =
  (list: List): WorkspacesChange =>
  held =>
    held.map(workspace => without(workspace, list))

/** The anchor is the list that is to stand right before this one. Without one the list's own `sortOrder` decides. */
export const putList =
  (list: List, beforeAnchorId = -1): WorkspacesChange =>
  held =>
    removeList(list)(held).map(workspace => {
      if (workspace.id !== list.workspaceId) return workspace
      const others = workspace.lists ?? []
      if (beforeAnchorId < 0)
        return { ...workspace, lists: [list, ...others].sort((one, other) => one.sortOrder - other.sortOrder) }
      return { ...workspace, lists: others.toSpliced(others.findIndex(({ id }) => id === beforeAnchorId) + 1, 0, list) }
    })
