import { type From, findPlacesOf, findUserIds, listPlace, workspacePlace } from '../lists/rights'
import { findMemberIds, findOrganizationIdsOf } from '../organizations/records'
import type { Database } from '../runtime'

/** Those who share a list, a workspace or an organization with this person, he among them. */
export function findCollaboratorIds(database: Database, userId: number): number[] {
  const { workspaceIds, listIds } = findPlacesOf(database, userId)
  const inPlaces = [...workspaceIds.map(workspacePlace), ...listIds.map(listPlace)].flatMap(place => findUserIds(database, place))
  return [...new Set([...inPlaces, ...findOrganizationIdsOf(database, userId).flatMap(id => findMemberIds(database, id))])]
}

export const knowsUser = ({ database, caller }: From, userId: number): boolean =>
  caller.user !== undefined && findCollaboratorIds(database, caller.user.id).includes(userId)
