/** What holds for a workspace together with all that lies in it. */

import type { Workspace } from '#contract/lists'
import { TavrikError } from '#shared/errors/errors'
import { findRole, type Permission } from '#shared/people/roles'
import { withMoved } from '#shared/places/order'
import { rules } from '../accesses/rules'
import type { ResourceChange } from '../action'
import { changeList, changeWorkspace, type ListChange, readBranch, readWorkspacesIn } from '../lists/changing'
import { findRecords } from '../lists/records'
import {
  type AccessTarget,
  findOrganizationId,
  findRight,
  findUserIds,
  listTarget,
  organizationTarget,
  type ReadContext,
  requireRightOrManagement,
  type WriteContext,
  workspaceTarget,
} from '../rights/rights'
import type { Database } from '../runtime'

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

/** The workspaces, and the lists in them. */
const placesIn = (database: Database, workspaces: readonly Workspace[]): AccessTarget[] =>
  workspaces.flatMap(({ id }) => [
    workspaceTarget(id),
    ...findRecords(database, 'lists', 'workspaceId = ?', id).map(list => listTarget(list.id)),
  ])

/** What a role in an organization allows with each workspace and list that belongs to it. */
const managingResources: ReadonlySet<Permission> = new Set<Permission>([
  'transferOwnershipOfOrganizationResource',
  'createOrganizationResourceAccess',
  'deprecateOrganizationResourceAccess',
  'deprecateOrganizationResource',
  'removeUsersFromWorkspacesAndListsOfOrganization',
])

/** By a role in the place itself, or in the organization that has it. */
function findPermissions(from: ReadContext, place: AccessTarget): ReadonlySet<Permission> {
  const organizationId = findOrganizationId(from.database, place)
  const right = findRight(from, place, { evenIfArchived: true })
  const inOrganization = organizationId ? findRight(from, organizationTarget(organizationId)) : undefined
  const managing = (findRole(inOrganization?.roleId)?.permissions ?? []).filter(each => managingResources.has(each))
  return new Set([...(findRole(right?.roleId)?.permissions ?? []), ...managing])
}
const handingOver = [
  'transferOwnershipOfList',
  'transferOwnershipOfWorkspace',
  'transferOwnershipOfOrganizationResource',
] as const

/** Who may give the place away, and so throw out everybody else. */
const findOwners = (database: Database, place: AccessTarget): number[] =>
  findUserIds(
    database,
    place,
    place.resourceType === 'List' ? 'transferOwnershipOfList' : 'transferOwnershipOfWorkspace',
  )

/**
 * Moves a workspace. Whoever could do more in it afterwards than before takes it over by moving it, and so does somebody
 * who becomes its owner by what lies around it: both are for those who may hand it over.
 */
export function moveWithoutRising<T>(writing: WriteContext, id: number, move: () => T): T {
  const places = placesIn(writing.database, readBranch(writing.database, id))
  const before = places.map(place => findPermissions(writing, place))
  const ownersBefore = places.map(place => new Set(findOwners(writing.database, place)))
  const moved = move()
  for (const [index, place] of places.entries()) {
    const had = before[index] as ReadonlySet<Permission>
    if (handingOver.some(permission => had.has(permission))) continue
    const isRising = [...findPermissions(writing, place)].some(permission => !had.has(permission))
    if (isRising || findOwners(writing.database, place).some(id => !ownersBefore[index]?.has(id)))
      throw new TavrikError('FORBIDDEN', 'Somebody could do more in the workspace after the move than before')
  }
  return moved
}

/**
 * The administrators of an organization can let themselves into all that it has. So it takes somebody who could let
 * them in themselves.
 */
export function requireMayGiveBranchTo(from: ReadContext, id: number, organizationId: number | null | undefined): void {
  const leaving = readBranch(from.database, id).filter(each => each.organizationId !== organizationId)
  for (const place of placesIn(from.database, leaving)) {
    requireRightOrManagement(from, place, rules[place.resourceType].create, 'createOrganizationResourceAccess', {
      evenIfArchived: true,
    })
  }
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
  id: number,
  beforeAnchorId: number,
  firstNumber: number,
): ResourceChange[] {
  const children = readWorkspacesIn(writing.database, parentId)
  const before = new Map(children.map(child => [child.id, child.sortOrder]))
  return withMoved(children, id, beforeAnchorId, firstNumber)
    .filter(child => child.sortOrder !== before.get(child.id))
    .flatMap(child => changeWorkspace(writing, child.id, { sortOrder: child.sortOrder }).changes)
}
