import type { Group } from '#contract/groups'
import type { List, Workspace } from '#contract/lists'
import type { OrganizationResources } from '#contract/organizations'
import { resolveGroupMembershipsForGroup } from '#shared/people/groups'
import { withInnerFolders } from '../places/open-folders'

type WithRole<T> = T & { roleId: string }

/** What a group reaches itself, through the groups that it belongs to, and through the folders around. */
export function placesOfGroup(
  group: Pick<Group, 'id'>,
  { groups, accesses, workspaces, lists }: OrganizationResources,
): { workspaces: WithRole<Workspace>[]; lists: WithRole<List>[] } {
  const holders = new Set([group.id, ...resolveGroupMembershipsForGroup({ groupId: group.id, groups })])
  const own = accesses.filter(({ groupId }) => groupId && holders.has(groupId))
  const byPlace = new Map(
    withInnerFolders(own, workspaces).map(({ accessType, workspaceId, listId, roleId }) => [
      `${accessType} ${accessType === 'List' ? listId : workspaceId}`,
      roleId,
    ]),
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
