import type { Activity } from '#contract/activities'

type Latest = Pick<Activity, 'workspaceId' | 'created_at'> | null | undefined
interface LatestInPlaces<Found extends Latest> {
  listIds: readonly number[]
  byList: Record<number, Found>
  byWorkspace: Record<number, Found>
}

const timeOf = (activity: Latest) => Date.parse(activity?.created_at ?? '') || 0

/** In a workspace's chat the last word may have fallen in one of its lists. */
export function withListsInWorkspaces<Found extends Latest, Places extends LatestInPlaces<Found>>(
  latest: Places,
): Places {
  const byWorkspace = { ...latest.byWorkspace }
  for (const listId of latest.listIds) {
    const activity = latest.byList[listId]
    if (activity?.workspaceId && timeOf(activity) > timeOf(byWorkspace[activity.workspaceId]))
      byWorkspace[activity.workspaceId] = activity
  }
  return { ...latest, byWorkspace }
}
