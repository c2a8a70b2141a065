/** What holds for a workspace together with all that lies in it. */

import type { Workspace } from '#contract/lists'
import { withMoved } from '#shared/places/order'
import { rules } from '../accesses/rules'
import type { Change } from '../action'
import { type Changed, changeList, changeWorkspace, readBranch, readWorkspacesIn } from '../lists/changing'
import { findRecords } from '../lists/records'
import {
  listTarget,
  type ReadContext,
  requireRightOrManagement,
  type WriteContext,
  workspaceTarget,
} from '../rights/rights'

/** Changes the time of archiving of the workspace, and of all below it that have the same. */
export function stampBranch(writing: WriteContext, id: number, deprecated_at: string | null): Changed<Workspace> {
  const [top, ...below] = readBranch(writing.database, id) as [Workspace, ...Workspace[]]
  const isAlong = (record: { deprecated_at?: string | null }) => record.deprecated_at === top.deprecated_at
  const lists = [top, ...below].flatMap(each =>
    findRecords(writing.database, 'lists', 'workspaceId = ?', each.id as number),
  )
  const { result, changes } = changeWorkspace(writing, id, { deprecated_at })
  for (const each of below.filter(isAlong))
    changes.push(...changeWorkspace(writing, each.id as number, { deprecated_at }).changes)
  for (const each of lists.filter(isAlong))
    changes.push(...changeList(writing, each.id as number, { deprecated_at }).changes)
  return { result, changes }
}

/**
 * The administrators of an organization can let themselves into all that it has. So it takes somebody who could let
 * them in himself.
 */
export function requireMayGiveBranchTo(from: ReadContext, id: number, organizationId: number | null | undefined): void {
  const leaving = readBranch(from.database, id).filter(each => each.organizationId !== organizationId)
  const lists = leaving.flatMap(each => findRecords(from.database, 'lists', 'workspaceId = ?', each.id as number))
  for (const place of [
    ...leaving.map(each => workspaceTarget(each.id as number)),
    ...lists.map(each => listTarget(each.id as number)),
  ]) {
    requireRightOrManagement(from, place, rules[place.resourceType].create, 'createOrganizationResourceAccess', {
      evenIfArchived: true,
    })
  }
}

/** A workspace belongs to the organization of the one around it. */
export const giveBranchTo = (writing: WriteContext, id: number, organizationId: number | null | undefined): Change[] =>
  readBranch(writing.database, id)
    .filter(each => each.organizationId !== organizationId)
    .flatMap(each => changeWorkspace(writing, each.id as number, { organizationId }).changes)

export function reorderChildren(
  writing: WriteContext,
  parentId: number,
  id: number,
  beforeAnchorId: number,
  firstNumber: number,
): Change[] {
  const children = readWorkspacesIn(writing.database, parentId)
  const before = new Map(children.map(child => [child.id, child.sortOrder]))
  return withMoved(children, id, beforeAnchorId, firstNumber)
    .filter(child => child.sortOrder !== before.get(child.id))
    .flatMap(child => changeWorkspace(writing, child.id as number, { sortOrder: child.sortOrder }).changes)
}
