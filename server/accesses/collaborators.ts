import { findMemberIds, findOrganizationIdsOf } from '../organizations/records'
import {
  findOpenPlaces,
  findRight,
  findUserIds,
  listTarget,
  organizationTarget,
  type ReadContext,
  workspaceTarget,
} from '../rights/rights'

/** Those who share a list, a workspace or an organization with the caller, who is among them. */
export function findCollaboratorIds(from: ReadContext): number[] {
  const { database, caller } = from
  const { workspaceIds, listIds } = findOpenPlaces(from)
  const inPlaces = [...workspaceIds.map(workspaceTarget), ...listIds.map(listTarget)].flatMap(place =>
    findUserIds(database, place),
  )
  const organizationIds = findOrganizationIdsOf(database, caller.user?.id ?? 0).filter(id =>
    findRight(from, organizationTarget(id)),
  )
  return [...new Set([...inPlaces, ...organizationIds.flatMap(id => findMemberIds(database, id))])]
}

export const knowsUser = (from: ReadContext, userId: number): boolean =>
  from.caller.user !== undefined && findCollaboratorIds(from).includes(userId)
