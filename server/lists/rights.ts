/**
 * Who may do what in a list or workspace. Of all accesses that reach somebody the nearest one decides: his own to the list,
 * else the one to its workspace, and so on upwards, as far as list and workspaces let those around them in.
 */
import type { Access } from '#contract/accesses'
import { TavrikError } from '#shared/errors'
import { type Permission, roles } from '#shared/roles'
import { readAccess } from '../accounts/password-accesses'
import type { Caller, Database } from '../runtime'
import { findRecord, findRecords } from './records'

export interface From {
  database: Database
  caller: Caller
}
/** Changes something on behalf of the caller. */
export interface Writing extends From {
  now: string
}
export interface Place {
  resourceType: 'List' | 'Workspace'
  resourceId: number
}
export const listPlace = (resourceId: number): Place => ({ resourceType: 'List', resourceId })
export const workspacePlace = (resourceId: number): Place => ({ resourceType: 'Workspace', resourceId })

/** What somebody may do in a place. */
export type Right = Pick<Access, 'roleId' | 'elementRestrictions' | 'entryRestrictions'> & { restrictionsId?: string | null }

/** From the place outwards. */
function* placesFrom(database: Database, place: Place): Generator<Place> {
  yield place
  const record = findRecord(database, place.resourceType === 'List' ? 'lists' : 'workspaces', place.resourceId)
  if (record?.visibility !== 1) return
  const outer = 'workspaceId' in record ? record.workspaceId : record.parentWorkspaceId
  if (outer !== null) yield* placesFrom(database, workspacePlace(outer))
}

const isSame = (place: Place, other: { resourceType: string; resourceId: number }) =>
  place.resourceType === other.resourceType && place.resourceId === other.resourceId

export function findRight({ database, caller }: From, place: Place): Right | undefined {
  const unlocked = caller.accessUuid ? readAccess(database, caller.accessUuid) : undefined
  for (const each of placesFrom(database, place)) {
    const [own] = caller.user
      ? findRecords(
          database,
          'accesses',
          'resourceType = ? AND resourceId = ? AND userId = ? AND deprecated_at IS NULL',
          each.resourceType,
          each.resourceId,
          caller.user.id,
        )
      : []
    if (own) return own
    if (unlocked && isSame(each, unlocked)) return unlocked
  }
  return undefined
}

export const permits = (right: Right | undefined, permission: Permission): boolean =>
  right !== undefined && Object.hasOwn(roles, right.roleId) && roles[right.roleId as keyof typeof roles].permissions.includes(permission)

/** Whoever has no part in a place does not learn that it is there. */
export function requireRight(from: From, place: Place, permission: Permission): Right {
  const right = findRight(from, place)
  if (!right) throw new TavrikError('NOT_FOUND')
  if (!permits(right, permission)) throw new TavrikError('FORBIDDEN')
  return right
}

/** Everybody with a part in the place. Every role sees at least the record itself. */
export function findViewers(database: Database, place: Place): (caller: Caller) => boolean {
  const places = [...placesFrom(database, place)]
  const userIds = new Set(
    places.flatMap(({ resourceType, resourceId }) =>
      findRecords(database, 'accesses', 'resourceType = ? AND resourceId = ? AND deprecated_at IS NULL', resourceType, resourceId).map(({ userId }) => userId),
    ),
  )
  return ({ user, accessUuid }) => {
    if (user && userIds.has(user.id)) return true
    const unlocked = accessUuid ? readAccess(database, accessUuid) : undefined
    return unlocked !== undefined && places.some(each => isSame(each, unlocked))
  }
}
