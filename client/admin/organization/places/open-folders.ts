/** Who gets into places of an organization from the folders around them. Their own accesses don't say it. */
import { groupBy, keyBy, uniqBy } from 'es-toolkit'
import type { List, Workspace } from '#contract/lists'
import type { OrganizationResources, ResourceAccess } from '#contract/organizations'
import { resourceVisibilityTypes } from '#shared/constants/data-model/access'
import { resolveGroupMembershipsForUser } from '#shared/people/groups'

type FoldersById = Readonly<Record<number, Workspace>>

/** The folders whose members come in, too: outwards, for as long as each lets in those of the next. */
export function findOpenFolders(place: Workspace | List, foldersById: FoldersById): Workspace[] {
  const found = new Set<Workspace>()
  let inner = place
  while (inner.visibility !== resourceVisibilityTypes.ONLY_DIRECT_ACCESSES) {
    const outerId: number | null | undefined = 'workspaceId' in inner ? inner.workspaceId : inner.parentWorkspaceId
    const outer = foldersById[outerId ?? Number.NaN]
    if (!outer || found.has(outer)) break
    found.add(outer)
    inner = outer
  }
  return [...found]
}

/** Each person and group once, by what is nearest: a role in a place holds there over the one around it. */
export const onePerMember = (accesses: readonly ResourceAccess[]): ResourceAccess[] =>
  uniqBy(accesses, ({ userId, groupId }) => (groupId ? `group ${groupId}` : `user ${userId}`))

/** With the folders that these accesses open further in, as if they named them. */
export function withInnerFolders(
  accesses: readonly ResourceAccess[],
  workspaces: readonly Workspace[],
): ResourceAccess[] {
  const foldersById = keyBy(workspaces, ({ id }) => id)
  const held = groupBy(
    accesses.filter(({ accessType }) => accessType === 'Workspace'),
    ({ workspaceId }) => workspaceId ?? 0,
  )
  const inner = workspaces.flatMap(workspace => {
    if (held[workspace.id]) return []
    const from = findOpenFolders(workspace, foldersById).find(({ id }) => held[id])
    return (held[from?.id ?? Number.NaN] ?? []).map(access => ({ ...access, workspaceId: workspace.id }))
  })
  return [...accesses, ...inner]
}

/** What somebody holds, themselves and through groups. */
export function findAccessesOfUser(userId: number, { accesses, groups, workspaces }: OrganizationResources) {
  const groupIds = resolveGroupMembershipsForUser({ userId, groups })
  const own = accesses.filter(access => access.userId === userId || groupIds.has(access.groupId as number))
  return withInnerFolders(own, workspaces)
}
