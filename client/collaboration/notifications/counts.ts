import type { List, Workspace } from '#contract/lists'
import type { MinimalNotification } from '#contract/notifications'

type Counts = Readonly<Record<number, number>>

/** Of new notifications that are not muted. */
export interface NotificationCounts {
  total: number
  perList: Counts
  perListAndEntry: Readonly<Record<number, Counts>>
  /** Of the workspace itself, without its lists. */
  perWorkspace: Counts
  /** With its lists and all below it. */
  aggregatedPerWorkspace: Counts
}

const raise = (counts: Record<number, number>, id: number) => {
  counts[id] = (counts[id] ?? 0) + 1
}

/** In one pass over what is new, whatever the number of workspaces. */
export function countNotifications(
  notifications: readonly MinimalNotification[],
  listsById: Readonly<Partial<Record<number, Pick<List, 'workspaceId'>>>>,
  workspacesById: Readonly<Partial<Record<number, Pick<Workspace, 'parentWorkspaceId'>>>>,
): NotificationCounts {
  const perList: Record<number, number> = {}
  const perListAndEntry: Record<number, Record<number, number>> = {}
  const perWorkspace: Record<number, number> = {}
  const aggregatedPerWorkspace: Record<number, number> = {}
  let total = 0
  for (const { isMuted, listId, workspaceId, listEntryId } of notifications) {
    if (isMuted) continue
    total++
    if (listId) {
      raise(perList, listId)
      if (listEntryId) {
        perListAndEntry[listId] ??= {}
        raise(perListAndEntry[listId], listEntryId)
      }
    } else if (workspaceId) raise(perWorkspace, workspaceId)
    const passed = new Set<number>()
    for (
      let id = listId ? listsById[listId]?.workspaceId : workspaceId;
      id && !passed.has(id);
      id = workspacesById[id]?.parentWorkspaceId
    ) {
      passed.add(id)
      raise(aggregatedPerWorkspace, id)
    }
  }
  return { total, perList, perListAndEntry, perWorkspace, aggregatedPerWorkspace }
}
