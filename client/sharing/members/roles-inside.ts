import { ifRefused, peek, type Scope } from '#client/core'
import type { Access } from '#contract/accesses'

/**
 * The lists and folders in this one that were shared with the same person or group by themselves. The role that they have
 * there goes before the one from around.
 */
export async function findRolesInside(
  scope: Scope,
  workspaceId: number,
  member: Pick<Access, 'userId' | 'groupId'>,
): Promise<{ name: string; roleId: string }[]> {
  const store = scope.service('TavrikStore')
  const { allListsById$, allWorkspacesById$ } = scope.service('WorkspacesAndListsLiveCache')
  const folders = Object.values(peek(allWorkspacesById$)).flatMap(folder => folder ?? [])
  const below = new Set([workspaceId])
  // It grows while it is gone through.
  for (const outer of below)
    for (const { id, parentWorkspaceId } of folders) if (parentWorkspaceId === outer) below.add(id)
  const lists = Object.values(peek(allListsById$)).flatMap(list => (below.has(list?.workspaceId ?? 0) && list) || [])
  const places = [
    ...folders
      .filter(({ id }) => id !== workspaceId && below.has(id))
      .map(({ id, name }) => ({ name, accesses: store.workspaceAccesses({ workspaceId: id }) })),
    ...lists.map(({ id, name }) => ({ name, accesses: store.listAccesses({ listId: id }) })),
  ]
  const found = await Promise.all(
    places.map(async ({ name, accesses }) => {
      // Not everybody may read who is in each of them.
      const all = await accesses.load({ includeParentAccesses: false }).catch(ifRefused([]))
      const own = all.find(({ userId, groupId }) =>
        member.userId ? userId === member.userId : groupId === member.groupId,
      )
      return own ? [{ name, roleId: own.roleId }] : []
    }),
  )
  return found.flat()
}
