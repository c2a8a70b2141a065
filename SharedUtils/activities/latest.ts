import type { Activity, LatestActivities } from '#contract/activities'

const timeOf = (activity: Activity | null | undefined) => Date.parse(activity?.created_at ?? '') || 0

/** In a workspace's chat the last word may have fallen in one of its lists. */
export function withListsInWorkspaces(latest: LatestActivities): LatestActivities {
  const byWorkspace = { ...latest.byWorkspace }
  for (const listId of latest.listIds) {
    const activity = latest.byList[listId]
    if (activity?.workspaceId && timeOf(activity) > timeOf(byWorkspace[activity.workspaceId]))
      byWorkspace[activity.workspaceId] = activity
  }
  return { ...latest, byWorkspace }
}
