/** What holds for a workspace together with all that lies in it. */

import type { Workspace } from '#contract/lists'
import { withMoved } from '#shared/places/order'
import type { Move } from '#shared/utils/row'
import type { ResourceChange } from '../action'
import { changeList, changeWorkspace, type ListChange, readBranch, readWorkspacesIn } from '../lists/changing'
import { findRecords } from '../lists/records'
import type { WriteContext } from '../rights/rights'

/** Changes the time of archiving of the workspace, and of all below it that have the same. */
export function stampBranch(writing: WriteContext, id: number, deprecated_at: string | null): ListChange<Workspace> {
  const [top, ...below] = readBranch(writing.database, id) as [Workspace, ...Workspace[]]
  const isAlong = (record: { deprecated_at?: string | null }) => record.deprecated_at === top.deprecated_at
  const lists = [top, ...below].flatMap(each => findRecords(writing.database, 'lists', 'workspaceId = ?', each.id))
  const { result, changes } = changeWorkspace(writing, id, { deprecated_at })
  for (const each of below.filter(isAlong))
    changes.push(...changeWorkspace(writing, each.id, { deprecated_at }).changes)
  for (const each of lists.filter(isAlong)) changes.push(...changeList(writing, each.id, { deprecated_at }).changes)
  return { result, changes }
}

/** A workspace belongs to the organization of the one around it. */
export const giveBranchTo = (
  writing: WriteContext,
  id: number,
  organizationId: number | null | undefined,
): ResourceChange[] =>
  readBranch(writing.database, id)
    .filter(each => each.organizationId !== organizationId)
    .flatMap(each => changeWorkspace(writing, each.id, { organizationId }).changes)

export function reorderChildren(
  writing: WriteContext,
  parentId: number,
  move: Move,
  firstNumber: number,
): ResourceChange[] {
  const children = readWorkspacesIn(writing.database, parentId)
  const before = new Map(children.map(child => [child.id, child.sortOrder]))
  return withMoved(children, move, firstNumber)
    .filter(child => child.sortOrder !== before.get(child.id))
    .flatMap(child => changeWorkspace(writing, child.id, { sortOrder: child.sortOrder }).changes)
}
