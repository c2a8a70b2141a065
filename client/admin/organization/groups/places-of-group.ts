import type { Group } from '#contract/groups'
import type { List, Workspace } from '#contract/lists'
import type { OrganizationResources } from '#contract/organizations'
import { resolveGroupMembershipsForGroup } from '#shared/people/groups'

type WithRole<T> = T & { roleId: string }

/** What a group reaches itself, through the groups that it belongs to, and through a workspace that lets its lists in. */
export function placesOfGroup(
  group: Pick<Group, 'id'>,
  { groups, accesses, workspaces, lists }: OrganizationResources,
): { workspaces: WithRole<Workspace>[]; lists: WithRole<List>[] } {
  const holders = new Set([group.id, ...resolveGroupMembershipsForGroup({ groupId: group.id, groups })])
  const byPlace = new Map(
    accesses.flatMap(({ groupId, accessType, workspaceId, listId, roleId }) =>
      groupId && holders.has(groupId)
        ? [[`${accessType} ${accessType === 'List' ? listId : workspaceId}`, roleId]]
        : [],
    ),
  )
  const withRole = <T>(place: T, roleId: string | undefined): WithRole<T>[] => (roleId ? [{ ...place, roleId }] : [])
  return {
    workspaces: workspaces.flatMap(workspace => withRole(workspace, byPlace.get(`Workspace ${workspace.id}`))),
    lists: lists.flatMap(list =>
      withRole(
        list,
        byPlace.get(`List ${list.id}`) ??
          (list.visibility === 0 ? undefined : byPlace.get(`Workspace ${list.workspaceId}`)),
      ),
    ),
  }
}
