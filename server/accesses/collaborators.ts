import { findMemberIds, findOrganizationIdsOf } from '../organizations/records'
import {
  type AccessTarget,
  findOpenPlaces,
  findRight,
  findUserIds,
  listTarget,
  organizationTarget,
  permits,
  type ReadContext,
  workspaceTarget,
} from '../rights/rights'
import { toRead } from './read'
import { findAccesses, findReached } from './records'

function findOpenTargets(from: ReadContext): AccessTarget[] {
  const { workspaceIds, listIds } = findOpenPlaces(from)
  return [...workspaceIds.map(workspaceTarget), ...listIds.map(listTarget)]
}
const findColleagueIds = (from: ReadContext): number[] =>
  findOrganizationIdsOf(from.database, from.caller.user?.id ?? 0)
    .filter(id => findRight(from, organizationTarget(id)))
    .flatMap(id => findMemberIds(from.database, id))

/** Those who share a list, a workspace or an organization with the caller, who is among them. */
export function findCollaboratorIds(from: ReadContext): number[] {
  const inPlaces = findOpenTargets(from).flatMap(place => findUserIds(from.database, place))
  return [...new Set([...inPlaces, ...findColleagueIds(from)])]
}

/**
 * Those of them of whom the caller is told unasked. The members of a workspace reach its lists too, but a guest who has
 * one list of it alone does not learn who they are.
 */
export function findShownIds(from: ReadContext): number[] {
  const accesses = findOpenTargets(from)
    .filter(place => permits(findRight(from, place, { evenIfArchived: true }), toRead[place.resourceType]))
    .flatMap(place => findAccesses(from.database, place))
  return [...new Set([...findReached(from.database, accesses), ...findColleagueIds(from)])]
}

export const knowsUser = (from: ReadContext, userId: number): boolean =>
  from.caller.user !== undefined && findCollaboratorIds(from).includes(userId)
