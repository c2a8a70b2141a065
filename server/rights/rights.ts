/**
 * Who may do what in a list, workspace or organization. Of all accesses that reach somebody the nearest one decides:
 * the one to the list, else the one to its workspace, and so on upwards, as far as list and workspaces let those around
 * them in. In one place their own goes before those of their groups. Only who is no member comes in by a password, or
 * by the list being public.
 */
import type { Access } from '#contract/accesses'
import { TavrikError } from '#shared/errors/errors'
import { byPrecedence } from '#shared/people/accesses'
import { findRole, type Permission } from '#shared/people/roles'
import {
  type AccessTarget,
  findAccesses,
  findAccessOf,
  findReached,
  groupsOfUser,
  idsOf,
  type StoredAccess,
} from '../accesses/records'
import { findUnlocked } from '../accounts/password-accesses'
import { remembered } from '../core/remembered'
import { withinForms } from '../forms/asked'
import type { Caller, Database } from '../runtime'
import { findBorders } from './borders'

declare module '../runtime' {
  interface Caller {
    /** On a socket: what it has asked to hear of by name, such as "list_5". */
    rooms?: ReadonlySet<string>
    /** What an account that has ended left running: it may do what that one could then, and nothing else. */
    lent?: LentRights
  }
}

export interface LentRights {
  /** Where a list leaves it, they end. */
  organizationId: number
  /** By the id of the list. */
  lists: Readonly<Record<number, Right>>
}

export interface ReadContext {
  database: Database
  caller: Caller
}
/** Changes something on behalf of the caller. */
export interface WriteContext extends ReadContext {
  now: string
  /** Says that so many records are gone through. One request may do that only so often. */
  countSearched?(records: number): void
}
export type { AccessTarget }
export const listTarget = (resourceId: number): AccessTarget => ({ resourceType: 'List', resourceId })
export const workspaceTarget = (resourceId: number): AccessTarget => ({ resourceType: 'Workspace', resourceId })
export const organizationTarget = (resourceId: number): AccessTarget => ({ resourceType: 'Organization', resourceId })

/** What somebody may do in a place. */
export type Right = Pick<Access, 'roleId' | 'elementRestrictions' | 'entryRestrictions'> &
  Partial<Pick<Access, 'provider'>> & {
    restrictionsId?: string | null
  }
interface ReachOptions {
  /** For restoring it, and for deleting it for good. */
  evenIfArchived?: boolean
}

const positions = {
  List: `SELECT visibility, workspaceId AS outerId, deprecated_at, (SELECT organizationId FROM workspaces WHERE id = workspaceId) AS organizationId
    FROM lists WHERE id = ?`,
  Workspace:
    'SELECT visibility, parentWorkspaceId AS outerId, deprecated_at, organizationId FROM workspaces WHERE id = ?',
  Organization:
    'SELECT 0 AS visibility, NULL AS outerId, NULL AS deprecated_at, id AS organizationId FROM organizations WHERE id = ?',
}
const findPosition = (database: Database, { resourceType, resourceId }: AccessTarget) =>
  database.prepare(positions[resourceType]).get(resourceId) as
    | { visibility: number; outerId: number | null; deprecated_at: string | null; organizationId: number | null }
    | undefined

/** The organization in which a place lies, also that of a private chat. */
export const findOrganizationAround = (database: Database, place: AccessTarget): number | null =>
  findPosition(database, place)?.organizationId ?? null

/** From the place outwards. */
function* placesFrom(
  database: Database,
  place: AccessTarget,
  position = findPosition(database, place),
): Generator<AccessTarget> {
  yield place
  if (position?.visibility === 1 && position.outerId !== null)
    yield* placesFrom(database, workspaceTarget(position.outerId))
}

const isSame = (place: AccessTarget, other: { resourceType: string; resourceId: number } | undefined) =>
  place.resourceType === other?.resourceType && place.resourceId === other.resourceId

const ofGroups = `groupId IS NOT NULL AND groupId IN (${groupsOfUser('?3')})`
function findMembership(database: Database, places: Iterable<AccessTarget>, userId: number): Right | undefined {
  for (const place of places) {
    const access =
      findAccessOf(database, place, userId) ?? findAccesses(database, place, ofGroups, userId).sort(byPrecedence)[0]
    if (access) return access
  }
  return undefined
}

const findPublic = (database: Database, place: AccessTarget): StoredAccess | undefined =>
  place.resourceType === 'List' ? findAccesses(database, place, "provider = 'public'")[0] : undefined

/** By the kind of the place, its id and the person's; 0 is nobody. */
const findStanding = remembered(
  ['lists', 'workspaces', 'organizations', 'accesses', 'groupUsers', 'subgroups'],
  (database, key: string) => {
    const [resourceType, resourceId, userId] = key.split(' ')
    const place = { resourceType, resourceId: Number(resourceId) } as AccessTarget
    const position = findPosition(database, place)
    return (
      position && {
        position,
        membership: findMembership(database, placesFrom(database, place, position), Number(userId)),
      }
    )
  },
)

/** Nothing in what is archived. */
export function findRight(
  { database, caller }: ReadContext,
  place: AccessTarget,
  { evenIfArchived }: ReachOptions = {},
): Right | undefined {
  const { position, membership: held } =
    findStanding(database, `${place.resourceType} ${place.resourceId} ${caller.user?.id ?? 0}`) ?? {}
  if (!position || (position.deprecated_at && !evenIfArchived)) return undefined
  if (caller.lent)
    return place.resourceType === 'List' && position.organizationId === caller.lent.organizationId
      ? caller.lent.lists[place.resourceId]
      : undefined
  const membership = findBorders(database, caller)?.isClosed(position.organizationId) ? undefined : held
  if (membership || position.deprecated_at) return membership
  const unlocked = findUnlocked(database, caller)
  const open = isSame(place, unlocked) ? unlocked : findPublic(database, place)
  return open && withinForms(database, open)
}

export const permits = (right: Right | undefined, permission: Permission): boolean =>
  findRole(right?.roleId)?.permissions.includes(permission) ?? false

/** Whoever has no part in a place does not learn that it is there. */
export function requireRight(
  from: ReadContext,
  place: AccessTarget,
  permission: Permission,
  reach?: ReachOptions,
): Right {
  const right = findRight(from, place, reach)
  if (!right) throw new TavrikError('NOT_FOUND')
  if (!permits(right, permission)) throw new TavrikError('FORBIDDEN')
  return right
}

/** The organization whose administrators look after this place. Private chats are nobody's business. */
export function findOrganizationId(database: Database, { resourceType, resourceId }: AccessTarget): number | undefined {
  if (resourceType === 'Organization') return resourceId
  const workspace = resourceType === 'List' ? '(SELECT workspaceId FROM lists WHERE id = ?)' : '?'
  return (
    idsOf(
      database,
      `SELECT organizationId AS id FROM workspaces WHERE id = ${workspace} AND resourceType != 'privateChat'`,
      resourceId,
    )[0] ?? undefined
  )
}

/** As `requireRight`, but also lets those through who hold the other permission in the place's organization. */
export function requireRightOrManagement(
  from: ReadContext,
  place: AccessTarget,
  permission: Permission,
  inOrganization: Permission,
  reach?: ReachOptions,
): void {
  const organizationId = findOrganizationId(from.database, place)
  const isInReach = reach?.evenIfArchived || !findPosition(from.database, place)?.deprecated_at
  if (organizationId && isInReach && permits(findRight(from, organizationTarget(organizationId)), inOrganization))
    return
  requireRight(from, place, permission, reach)
}

/** The members of a place, also of an archived one: all of them, or those whose role there holds the permission. */
export function findUserIds(database: Database, place: AccessTarget, permission?: Permission): number[] {
  const places = [...placesFrom(database, place)]
  const accesses = places.flatMap(
    ({ resourceType, resourceId }) =>
      database
        .prepare(
          'SELECT userId, groupId FROM accesses WHERE resourceType = ? AND resourceId = ? AND deprecated_at IS NULL',
        )
        .all(resourceType, resourceId) as object[],
  )
  const userIds = [...findReached(database, accesses)]
  return permission ? userIds.filter(id => permits(findMembership(database, places, id), permission)) : userIds
}

/** Who sees a place from the one around it, whatever they may do there themselves. */
export function findUserIdsAround(database: Database, place: AccessTarget): number[] {
  const [, outer] = placesFrom(database, place)
  return outer ? findUserIds(database, outer) : []
}

/**
 * Everybody with a part in the place. Every role sees at least the record itself. Of a public list hears who has asked
 * for it.
 */
export function findViewers(database: Database, place: AccessTarget): (caller: Caller) => boolean {
  const userIds = new Set(findUserIds(database, place))
  const room = findPublic(database, place) && `list_${place.resourceId}`
  const organizationId = findOrganizationAround(database, place)
  return caller =>
    (caller.user !== undefined &&
      userIds.has(caller.user.id) &&
      !findBorders(database, caller)?.isClosed(organizationId)) ||
    isSame(place, findUnlocked(database, caller)) ||
    (room !== undefined && Boolean(caller.rooms?.has(room)))
}

const seen = `
  WITH RECURSIVE own AS (
    SELECT resourceType, resourceId FROM accesses WHERE deprecated_at IS NULL AND (userId = ?1 OR groupId IN (${groupsOfUser('?1')}))),
  seenWorkspaces (id) AS (
    SELECT resourceId FROM own WHERE resourceType = 'Workspace'
    UNION SELECT workspaces.id FROM workspaces JOIN seenWorkspaces ON parentWorkspaceId = seenWorkspaces.id WHERE visibility = 1)`
const seenLists = `${seen} SELECT resourceId AS id FROM own WHERE resourceType = 'List' UNION SELECT id FROM lists WHERE visibility = 1 AND workspaceId IN seenWorkspaces`

interface ReachedPlaces {
  workspaceIds: number[]
  listIds: number[]
}
/** Where somebody is a member, archived or not. */
export const findPlacesOf = (database: Database, userId: number): ReachedPlaces => ({
  workspaceIds: idsOf(database, `${seen} SELECT id FROM seenWorkspaces`, userId),
  listIds: idsOf(database, seenLists, userId),
})

/** The same, as far as it is open to whoever asks. */
export function findOpenPlaces({ database, caller }: ReadContext): ReachedPlaces {
  const places = findPlacesOf(database, caller.user?.id ?? 0)
  const borders = findBorders(database, caller)
  if (!borders) return places
  const isOpen = (place: AccessTarget) => !borders.isClosed(findOrganizationAround(database, place))
  return {
    workspaceIds: places.workspaceIds.filter(id => isOpen(workspaceTarget(id))),
    listIds: places.listIds.filter(id => isOpen(listTarget(id))),
  }
}

/** Without the list whose password they gave. */
export const asMember = ({ accessUuid: _, ...caller }: Caller): Caller => caller

/** The same, and the list whose password they gave. Public lists are nobody's. */
export function findSeenPlaces(from: ReadContext): ReachedPlaces {
  const { workspaceIds, listIds } = findOpenPlaces(from)
  const unlocked = findUnlocked(from.database, from.caller)
  return { workspaceIds, listIds: unlocked ? [...new Set([...listIds, unlocked.resourceId])] : listIds }
}
