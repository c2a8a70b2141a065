/** Accesses as people are told of them. */
import { pick, uniqBy } from 'es-toolkit'
import type { Access, Accesses, OwnAccess, Recipients } from '#contract/accesses'
import { byPrecedence } from '#shared/people/accesses'
import { findUnlocked } from '../accounts/password-accesses'
import { readGroup } from '../organizations/records'
import { findBorders } from '../rights/borders'
import {
  type AccessTarget,
  findOpenPlaces,
  findOrganizationAround,
  findRight,
  permits,
  type ReadContext,
  type Right,
} from '../rights/rights'
import type { Database } from '../runtime'
import { readPersons } from './persons'
import { findAccesses, findAccessesReaching, findGroupIdsWithin, findReached, placeOf, toAccess } from './records'

export const toRead = {
  List: 'getListAccesses',
  Workspace: 'getWorkspaceAccesses',
  Organization: 'getOrganizationAccesses',
} as const

/** The uuid of a password access is its link: that is for those who share the list. */
export const seesAccess = (right: Right | undefined, { resourceType, provider }: Access): boolean =>
  permits(right, provider === 'password' ? 'createListAccesses' : toRead[resourceType as AccessTarget['resourceType']])

/** A filter names values of fields that others may not see: they only learn that there is one. */
export const showAccess = (right: Right | undefined, access: Access): Access =>
  access.entryRestrictions && !permits(right, 'createListAccesses')
    ? { ...access, entryRestrictions: { filter: {} } }
    : access

export function readSeenAccesses(from: ReadContext, place: AccessTarget): Access[] {
  const right = findRight(from, place)
  return findAccesses(from.database, place)
    .filter(access => seesAccess(right, access))
    .map(access => showAccess(right, toAccess(access)))
}

export function readRecipients(database: Database, accesses: readonly Access[]): Recipients {
  const groupIds = findGroupIdsWithin(
    database,
    accesses.flatMap(({ groupId }) => groupId ?? []),
  )
  return {
    users: readPersons(database, findReached(database, accesses)),
    groups: groupIds.map(id => readGroup(database, id)),
  }
}

export function readAccesses(from: ReadContext, place: AccessTarget): Accesses {
  const accesses = readSeenAccesses(from, place)
  return { accesses, ...readRecipients(from.database, accesses) }
}

/** For each place the one that counts. */
export function readOwnAccesses(from: ReadContext): OwnAccess[] {
  const { database, caller } = from
  const borders = findBorders(database, caller)
  const accesses = findAccessesReaching(database, caller.user?.id ?? 0)
    .filter(access => !borders?.isClosed(findOrganizationAround(database, placeOf(access))))
    .sort(byPrecedence)
  const unlocked = findUnlocked(database, caller)
  if (unlocked && !findOpenPlaces(from).listIds.includes(unlocked.resourceId)) accesses.push(unlocked)
  return uniqBy(accesses, ({ resourceType, resourceId }) => resourceType + resourceId)
    .sort((a, b) => a.resourceType.localeCompare(b.resourceType) || a.resourceId - b.resourceId)
    .map(access => ({
      ...pick(access, ['resourceType', 'resourceId', 'userId', 'roleId', 'updated_at']),
      ...(access.entryRestrictions && { entryRestrictions: { filter: {} } }),
    }))
}
