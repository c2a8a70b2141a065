/** What the two screens show of all that there is. Reads no store and no clock. */
import { groupBy } from 'es-toolkit'
import { anyStringMatches } from '#client/core'
import type { List, Workspace } from '#contract/lists'
import {
  isListSomeKindOfAgencyList,
  isWorkspaceAgency,
  isWorkspaceSomeKindOfFolder,
} from '#shared/lists/resource-types'
import { inOrder } from '#shared/places/order'

export const matching =
  (query: string) =>
  ({ name }: { name: string }): boolean =>
    anyStringMatches([name], query.trim())

/**
 * Without a search those at the top, and those whose parent the person does not see. A search looks into all, and keeps
 * the lists that it finds.
 */
export function findFolders(workspaces: readonly Workspace[], query: string): Workspace[] {
  const folders = workspaces.filter(isWorkspaceSomeKindOfFolder)
  const ids = new Set(folders.map(({ id }) => id))
  if (!query.trim())
    return folders.filter(({ parentWorkspaceId }) => parentWorkspaceId === null || !ids.has(parentWorkspaceId))
  const matches = matching(query)
  return folders
    .map(folder => (matches(folder) ? folder : { ...folder, lists: folder.lists?.filter(matches) }))
    .filter(({ lists }) => lists?.length)
}

/** What lies in no folder, by kind. */
export function findOutsideFolders(workspaces: readonly Workspace[], query: string): ResourceGroup<Workspace>[] {
  const ids = new Set(workspaces.map(({ id }) => id))
  const isAtTop = ({ parentWorkspaceId: parent }: Workspace) => parent === null || !ids.has(parent)
  return grouped(inOrder(workspaces).filter(isAtTop).filter(matching(query)), ['viewContainer', 'document'])
}

export type Children = Readonly<Partial<Record<number, readonly Workspace[]>>>
export const childrenByParent = (workspaces: readonly Workspace[]): Children =>
  groupBy(inOrder(workspaces), ({ parentWorkspaceId }) => parentWorkspaceId ?? Number.NaN)

export interface ResourceGroup<T> {
  resourceType: string
  members: readonly T[]
}
export interface Contents {
  workspaceGroups: ResourceGroup<Workspace>[]
  listGroups: ResourceGroup<List>[]
}

const grouped = <T extends List | Workspace>(all: readonly T[], kinds: readonly string[]): ResourceGroup<T>[] =>
  kinds
    .map(resourceType => ({ resourceType, members: all.filter(each => each.resourceType === resourceType) }))
    .filter(({ members }) => members.length)

/** By kind. The lists of an agency's own kinds are one group. */
export function contentsOf(workspace: Workspace, children: Children, query = ''): Contents {
  const lists = (workspace.lists ?? []).filter(matching(query))
  const ofAgency = isWorkspaceAgency(workspace) ? lists.filter(isListSomeKindOfAgencyList) : []
  return {
    workspaceGroups: grouped((children[workspace.id] ?? []).filter(matching(query)), [
      'folder',
      'viewContainer',
      'document',
    ]),
    listGroups: [
      ...(ofAgency.length ? [{ resourceType: 'agency', members: ofAgency }] : []),
      ...grouped(lists, ['project', 'taskList', 'database']),
    ],
  }
}

export const isEmpty = ({ workspaceGroups, listGroups }: Contents): boolean =>
  !workspaceGroups.length && !listGroups.length
