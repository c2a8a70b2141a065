/**
 * The order of workspaces, and how they lie in each other. Parents come from outside: every walk ends, also in a
 * circle.
 */
import { groupBy, sortBy } from 'es-toolkit'
import type { Workspace } from '#contract/lists'
import { isWorkspaceFolder, isWorkspaceViewContainer } from '#shared/lists/resource-types'

export type ById<T> = Readonly<Partial<Record<number, T>>>
export type NestedWorkspace<W extends Workspace = Workspace> = W & { workspaces: NestedWorkspace<W>[] }

export const byId = <T extends { id?: number }>(records: readonly T[]): ById<T> =>
  Object.fromEntries(records.flatMap(record => (record.id === undefined ? [] : [[record.id, record]])))

/** What the server has not numbered yet is the newest. */
const idOf = ({ id }: Workspace) => id ?? Number.POSITIVE_INFINITY

/** Each decides between those that the ones before it find equal: the person's own order, kind, name, age. */
export function getSortCriteriaForWorkspaces(
  sortedIds?: readonly number[] | null,
): ((workspace: Workspace) => number | string)[] {
  const places = new Map(sortedIds?.map((id, place) => [id, place]))
  return [
    workspace => places.get(idOf(workspace)) ?? Number.POSITIVE_INFINITY,
    workspace => (isWorkspaceViewContainer(workspace) ? 0 : isWorkspaceFolder(workspace) ? 1 : 2),
    ({ name }) => name?.toLowerCase() ?? '',
    idOf,
  ]
}

/** The workspace, its parent, and so on as far as they are known. */
export function lineageOf(workspace: Workspace | undefined, known: ById<Workspace>): Workspace[] {
  const lineage: Workspace[] = []
  for (let each = workspace; each && !lineage.includes(each); each = known[each.parentWorkspaceId ?? Number.NaN])
    lineage.push(each)
  return lineage
}

const byParent = <W extends Workspace>(workspaces: readonly W[]): Partial<Record<number, W[]>> =>
  groupBy(workspaces, ({ parentWorkspaceId }) => parentWorkspaceId ?? Number.NaN)

/** Each is followed at once by what lies in it. */
export function withDescendants(top: Workspace, workspaces: readonly Workspace[]): Workspace[] {
  const children = byParent(workspaces)
  const descend = (workspace: Workspace): Workspace[] => [
    workspace,
    ...(children[idOf(workspace)] ?? []).filter(child => child !== top).flatMap(descend),
  ]
  return descend(top)
}

/** One whose parent is not among them stands at the top. The top keeps the given order. */
export function buildNestedWorkspaces<W extends Workspace>(workspaces: readonly W[]): NestedWorkspace<W>[] {
  const known = byId(workspaces)
  const children = byParent(workspaces)
  const nest = (workspace: W): NestedWorkspace<W> => ({
    ...workspace,
    workspaces: sortBy(children[idOf(workspace)] ?? [], [
      ({ sortOrder }) => sortOrder ?? Number.POSITIVE_INFINITY,
      idOf,
    ]).map(nest),
  })
  return workspaces.filter(({ parentWorkspaceId }) => !known[parentWorkspaceId ?? Number.NaN]).map(nest)
}
