import { findMemberIds, findOrganizationIdsOf } from '../organizations/records'
import { findPlacesOf, findUserIds, listTarget, type ReadContext, workspaceTarget } from '../rights/rights'
import type { Database } from '../runtime'

/** Those who share a list, a workspace or an organization with this person, he among them. */
export function findCollaboratorIds(database: Database, userId: number): number[] {
  const { workspaceIds, listIds } = findPlacesOf(database, userId)
  const inPlaces = [...workspaceIds.map(workspaceTarget), ...listIds.map(listTarget)].flatMap(place =>
    findUserIds(database, place),
  )
  return [
    ...new Set([...inPlaces, ...findOrganizationIdsOf(database, userId).flatMap(id => findMemberIds(database, id))]),
  ]
}

export const knowsUser = ({ database, caller }: ReadContext, userId: number): boolean =>
  caller.user !== undefined && findCollaboratorIds(database, caller.user.id).includes(userId)
