/*
 * Works in two passes: accesses that apply to the person are first reduced to the strongest for
 * each workspace or list, then the records are looked up in that map. Records without an entry
 * drop out.
 */
import { strengthOf } from './accesses'
import { type NestedGroup, resolveGroupMembershipsForUser } from './groups'

interface Input {
  accessType: string
  listId?: number
  workspaceId?: number
  userId?: number | null
  groupId?: number | null
  roleId: string
}
type WithRole<T> = T & { roleId: string }

/**
 * The workspaces and lists of an organization that name somebody, themselves or through a group, each with their
 * strongest role there.
 */
export function resolveWorkspacesAndListsForUser<
  W extends { id?: number },
  L extends { id?: number; workspaceId: number; visibility: number },
>(given: {
  userId: number
  groups?: readonly NestedGroup[]
  accesses?: readonly Input[]
  lists?: readonly L[]
  workspaces?: readonly W[]
}): { workspaces: WithRole<W>[]; lists: WithRole<L>[] } {
  const { userId, groups = [], accesses = [], lists = [], workspaces = [] } = given
  const groupIds = resolveGroupMembershipsForUser({ userId, groups })
  const strongest = new Map<string, Input>()
  for (const access of accesses.filter(each => each.userId === userId || groupIds.has(each.groupId as number))) {
    // The type is part of the key, since a list and a workspace can have the same id.
    const key = `${access.accessType} ${access.accessType === 'List' ? access.listId : access.workspaceId}`
    const held = strongest.get(key)
    // Of equally strong accesses the first one stays.
    if (!held || strengthOf(access) > strengthOf(held)) strongest.set(key, access)
  }
  const withRole = <T>(record: T, access: Input | undefined) => (access ? [{ ...record, roleId: access.roleId }] : [])
  // Only a list with visibility 1 falls back to its workspace, and only if no access names the
  // list: a weaker role on the list itself still wins over a stronger one in the workspace.
  const inherited = ({ visibility, workspaceId }: L) =>
    visibility === 1 ? strongest.get(`Workspace ${workspaceId}`) : undefined
  return {
    workspaces: workspaces.flatMap(workspace => withRole(workspace, strongest.get(`Workspace ${workspace.id}`))),
    lists: lists.flatMap(list => withRole(list, strongest.get(`List ${list.id}`) ?? inherited(list))),
  }
}
