/**
 * Who owns a place stays its owner, whichever requests somebody finds to get there: only who may hand it over changes who
 * can give it away, or to which organization it belongs, since that one's administrators could take it.
 */
import type { Access } from '#contract/accesses'
import type { List, Workspace } from '#contract/lists'
import { TavrikError } from '#shared/errors/errors'
import { byPrecedence } from '#shared/people/accesses'
import { type AccessTarget, findAccesses, findReached, placeOf, type StoredAccess } from '../accesses/records'
import { rules } from '../accesses/rules'
import type { ResourceChange } from '../action'
import type { Consequence } from '../consequences'
import { findRecord, findRecords } from '../lists/records'
import type { Database } from '../runtime'
import { isStaff } from '../staff/is-staff'
import { listTarget, organizationTarget, permits, workspaceTarget } from './rights'

interface Position {
  organizationId: number | null
  /** The workspace around it, and whether its members are let in. */
  outerId: number | null
  isOpen: boolean
  isPrivateChat: boolean
}

/** Where places lie and whom they let in. */
interface Places {
  positionOf(place: AccessTarget): Position | undefined
  accessesIn(place: AccessTarget): StoredAccess[]
}

const nameOf = (resource: string, id: number) => `${resource} ${id}`

/** As it was before these changes; as it is, without any. */
function openPlaces(database: Database, changes: readonly ResourceChange[], now: string): Places {
  const former = new Map<string, unknown>()
  for (const { resource, before, after } of changes) {
    if (resource !== 'ACCESS' && resource !== 'LIST' && resource !== 'WORKSPACE') continue
    const name = nameOf(resource, ((before ?? after) as { id: number }).id)
    const isNew = !before || (former.has(name) && former.get(name) === undefined)
    // What was changed more than once bore this write's time in between.
    if (isNew || !former.has(name) || before.updated_at !== now) former.set(name, isNew ? undefined : before)
  }
  const find = (resource: 'LIST' | 'WORKSPACE', id: number) => {
    const name = nameOf(resource, id)
    if (former.has(name)) return former.get(name)
    return findRecord(database, resource === 'LIST' ? 'lists' : 'workspaces', id)
  }
  const formerAccesses = [...former.entries()].flatMap(([name, access]) =>
    name.startsWith('ACCESS') && access ? [access as StoredAccess] : [],
  )
  return {
    positionOf({ resourceType, resourceId }) {
      if (resourceType === 'Organization')
        return { organizationId: resourceId, outerId: null, isOpen: false, isPrivateChat: false }
      const list = resourceType === 'List' ? (find('LIST', resourceId) as List | undefined) : undefined
      const workspace = find('WORKSPACE', list?.workspaceId ?? resourceId) as Workspace | undefined
      if (!workspace || (resourceType === 'List' && !list)) return undefined
      return {
        organizationId: workspace.organizationId ?? null,
        outerId: list ? list.workspaceId : workspace.parentWorkspaceId,
        isOpen: (list ?? workspace).visibility === 1,
        isPrivateChat: workspace.resourceType === 'privateChat',
      }
    },
    accessesIn: place => [
      ...findAccesses(database, place).filter(({ id }) => !former.has(nameOf('ACCESS', id as number))),
      ...formerAccesses.filter(
        ({ resourceType, resourceId, deprecated_at }) =>
          !deprecated_at && resourceType === place.resourceType && resourceId === place.resourceId,
      ),
    ],
  }
}

/** The role of everybody with a part in the place: the nearest access decides. */
function rolesIn(database: Database, places: Places, place: AccessTarget): Map<number, string> {
  const roles = new Map<number, string>()
  let at: AccessTarget | undefined = place
  while (at) {
    for (const access of places.accessesIn(at).sort(byPrecedence))
      for (const userId of findReached(database, [access])) if (!roles.has(userId)) roles.set(userId, access.roleId)
    const position: Position | undefined = places.positionOf(at)
    at = position?.isOpen && position.outerId !== null ? workspaceTarget(position.outerId) : undefined
  }
  return roles
}

const findOwners = (database: Database, places: Places, place: AccessTarget): number[] =>
  [...rolesIn(database, places, place)]
    .filter(([, roleId]) => roleId === rules[place.resourceType].owner)
    .map(([userId]) => userId)
    .sort()

/** Themselves, as the owner of an open workspace around it, or for its organization. */
function mayHandOver(database: Database, places: Places, place: AccessTarget, userId: number): boolean {
  if (findOwners(database, places, place).includes(userId)) return true
  const position = places.positionOf(place)
  if (!position || place.resourceType === 'Organization') return false
  const { organizationId, isPrivateChat, isOpen, outerId } = position
  const isManager = (id: number) =>
    permits(
      { roleId: rolesIn(database, places, organizationTarget(id)).get(userId) } as Access,
      'transferOwnershipOfOrganizationResource',
    )
  return (
    (organizationId !== null && !isPrivateChat && isManager(organizationId)) ||
    (isOpen && outerId !== null && findOwners(database, places, workspaceTarget(outerId)).includes(userId))
  )
}

/** Those whose owners may be others now. What a workspace takes along to another organization is changed with it. */
function findConcernedPlaces(database: Database, changes: readonly ResourceChange[]): AccessTarget[] {
  const places = changes.flatMap(({ resource, before, after }): AccessTarget[] => {
    if (resource === 'ACCESS') return [placeOf((after ?? before) as Access)]
    if (!before || !after) return []
    if (resource === 'LIST')
      return before.workspaceId === after.workspaceId && before.visibility === after.visibility
        ? []
        : [listTarget(after.id)]
    if (resource !== 'WORKSPACE') return []
    const isSame =
      before.organizationId === after.organizationId &&
      before.parentWorkspaceId === after.parentWorkspaceId &&
      before.visibility === after.visibility
    if (isSame) return []
    const lists =
      before.organizationId === after.organizationId
        ? []
        : findRecords(database, 'lists', 'workspaceId = ?', after.id).map(({ id }) => listTarget(id))
    return [workspaceTarget(after.id), ...lists]
  })
  return [...new Map(places.map(place => [nameOf(place.resourceType, place.resourceId), place])).values()]
}

/** What an account leaves behind is handed on in its name. */
const findEnded = (changes: readonly ResourceChange[]): number[] =>
  changes.flatMap(({ resource, before, after }) =>
    resource === 'CURRENT_USER' && before && after?.deprecated_at && !before.deprecated_at ? [after.id] : [],
  )

export function checkOwners({ database, changes, caller, now }: Consequence): void {
  const concerned = findConcernedPlaces(database, changes)
  // What the server does by itself, and a directory for its organization, bears no person's name.
  if (!concerned.length || !caller.user || isStaff(caller)) return
  const former = openPlaces(database, changes, now)
  const present = openPlaces(database, [], now)
  const acting = [caller.user.id, ...findEnded(changes)]
  for (const place of concerned) {
    const before = former.positionOf(place)
    if (!before) continue
    const owners = findOwners(database, former, place)
    const isSame =
      before.organizationId === present.positionOf(place)?.organizationId &&
      owners.join() === findOwners(database, present, place).join()
    if (!isSame && owners.length && !acting.some(userId => mayHandOver(database, former, place, userId)))
      throw new TavrikError('FORBIDDEN', `Only who may hand this ${place.resourceType} over decides who owns it`)
  }
}
