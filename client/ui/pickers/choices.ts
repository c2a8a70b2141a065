/** What the pickers of lists and workspaces offer, and in which order. */

import type { List, Workspace } from '#contract/lists'
import { resourceVisibilityTypes } from '#shared/constants/data-model/access'
import { isWorkspacePrivateChat } from '#shared/lists/resource-types'

export type ResourceOption = { type: 'workspace'; resource: Workspace } | { type: 'list'; resource: List }

type Nested = Workspace & { workspaces: readonly Nested[] }

/** Each workspace, then its lists, then the workspaces in it. Private chats are nobody's place, but files lie there. */
export const flatten = (tree: readonly Nested[], hasPrivateChats = false): ResourceOption[] =>
  tree
    .filter(workspace => hasPrivateChats || !isWorkspacePrivateChat(workspace))
    .flatMap(({ workspaces, ...resource }): ResourceOption[] => [
      { type: 'workspace', resource },
      ...(resource.lists ?? []).map(list => ({ type: 'list' as const, resource: list })),
      ...flatten(workspaces, hasPrivateChats),
    ])

/** The workspaces whose accesses hold for it too, the nearest first. */
export function inheritsFrom(
  option: ResourceOption,
  known: Readonly<Partial<Record<number, Workspace>>>,
  considerVisibility: boolean,
): number[] {
  const ids: number[] = []
  let present: List | Workspace | undefined = option.resource
  let parentId: number | null | undefined =
    option.type === 'list' ? option.resource.workspaceId : option.resource.parentWorkspaceId
  while (present && parentId && !ids.includes(parentId)) {
    if (considerVisibility && present.visibility === resourceVisibilityTypes.ONLY_DIRECT_ACCESSES) break
    ids.push(parentId)
    const parent: Workspace | undefined = known[parentId]
    present = parent
    parentId = parent?.parentWorkspaceId
  }
  return ids
}
