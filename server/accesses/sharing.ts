/** Giving people, groups and passwords a role, changing it, and taking it back. */

import type { Access, PasswordData } from '#contract/accesses'
import type { ActionName, PayloadOf } from '#contract/define'
import { TavrikError } from '#shared/errors/errors'
import { isWorkspacePrivateChat } from '#shared/lists/resource-types'
import { findRole } from '#shared/people/roles'
import { getPrivateChatUsers } from '#shared/places/tree'
import { hashGiven, protectAccess } from '../accounts/password-accesses'
import { type Action, defineAction, type ResourceChange } from '../action'
import { getRecord } from '../lists/records'
import { findMemberIds, groups, organizations } from '../organizations/records'
import {
  type AccessTarget,
  findOrganizationId,
  findRight,
  listTarget,
  organizationTarget,
  permits,
  type ReadContext,
  type Right,
  requireRight,
  requireRightOrManagement,
  type WriteContext,
  workspaceTarget,
} from '../rights/rights'
import type { Database } from '../runtime'
import { addAccess, changeAccess, endAccess } from './accesses'
import { getAccount } from './persons'
import { notePublicAccess } from './publishing'
import { readSeenAccesses } from './read'
import { findAccesses, findAccessOf, type StoredAccess, toAccess } from './records'
import { checkRole, readRestrictions, rules } from './rules'

type Identifiers = { listId?: number; workspaceId?: number; organizationId?: number }
const placeNamed = ({ listId, workspaceId, organizationId }: Identifiers): AccessTarget =>
  listId !== undefined
    ? listTarget(listId)
    : workspaceId !== undefined
      ? workspaceTarget(workspaceId)
      : organizationTarget(organizationId as number)

/**
 * An action on the accesses of the place that its identifiers name. It answers with those that its caller sees
 * afterwards.
 */
export function defineAccessAction<Name extends ActionName>(
  name: Name,
  run: (call: Parameters<Action<Name>['run']>[0], place: AccessTarget, payload: PayloadOf<Name>) => ResourceChange[],
  options?: Pick<Action<Name>, 'prepare'>,
): Action<Name> {
  const answer: Extract<Action<Name>['onRepeat'], object> = call =>
    readSeenAccesses(call, placeNamed(call.identifiers)) as never
  return defineAction(
    name,
    call => ({ changes: run(call, placeNamed(call.identifiers), call.payload), result: answer(call) }),
    { onRepeat: answer, ...options },
  )
}

/** A private chat stays between its two people. An organization can keep its lists and workspaces to its members. */
export function checkAdmission(database: Database, place: AccessTarget, userId: number | undefined): void {
  const workspace = place.resourceType === 'Workspace' && getRecord(database, 'workspaces', place.resourceId)
  if (workspace && isWorkspacePrivateChat(workspace) && !getPrivateChatUsers(workspace).some(({ id }) => id === userId))
    throw new TavrikError('NOT_ELIGIBLE', 'A private chat is one of two people')
  const organizationId = findOrganizationId(database, place)
  const isClosed = organizationId && organizations.find(database, organizationId)?.settings.preventExternalUserAccesses
  if (isClosed && !findMemberIds(database, organizationId).includes(userId as number))
    throw new TavrikError('FORBIDDEN_BY_ORGANIZATION')
}

export const requireSharing = (from: ReadContext, place: AccessTarget): void =>
  requireRightOrManagement(from, place, rules[place.resourceType].create, 'createOrganizationResourceAccess')

export function createAccess(
  writing: WriteContext,
  place: AccessTarget,
  payload: PayloadOf<'CREATE_LIST_ACCESS'>,
): ResourceChange[] {
  const { database } = writing
  requireSharing(writing, place)
  const { uuid, userUUID, groupUUID, provider, providerData } = payload
  const isByLink = place.resourceType === 'List' && provider === 'password'
  const { roleId = isByLink ? 'readOnlyListUser' : rules[place.resourceType].usual } = payload
  checkRole(place, roleId, { isByLink })
  const values = { uuid, roleId, ...readRestrictions(place, roleId, payload) }
  if (isByLink)
    return [
      { resource: 'ACCESS', after: addPassword(writing, place, values, providerData as PasswordData | undefined) },
    ]

  const recipient = userUUID ? admitPerson(database, place, userUUID) : admitGroup(database, place, groupUUID ?? '')
  return [{ resource: 'ACCESS', after: addAccess(writing, place, { ...values, ...recipient }) }]
}

function addPassword(
  { database, now }: WriteContext,
  { resourceId }: AccessTarget,
  values: Pick<Access, 'uuid' | 'roleId'>,
  given: PasswordData | undefined,
): Access {
  if (!given) throw new TavrikError('API_VALIDATION_FAILED', 'providerData is required')
  // Else the password of another list would be replaced.
  if (database.prepare('SELECT 1 FROM accesses WHERE uuid = ?').get(values.uuid))
    throw new TavrikError('RESOURCE_ALREADY_EXISTS')
  const expires_at = given.expires_at ? new Date(given.expires_at).toISOString() : null
  if (expires_at && expires_at <= now) throw new TavrikError('API_VALIDATION_FAILED', 'expires_at lies in the past')
  return toAccess(
    protectAccess(
      database,
      { ...values, resourceType: 'List', resourceId, name: given.name, expires_at },
      hashGiven(given),
      now,
    ),
  )
}

function admitPerson(database: Database, place: AccessTarget, uuid: string) {
  const { id: userId } = getAccount(database, uuid)
  if (findAccessOf(database, place, userId)) throw new TavrikError('RESOURCE_ALREADY_EXISTS')
  checkAdmission(database, place, userId)
  return { userId }
}

/** Only the groups of the place's own organization: the others are not known there. */
function admitGroup(database: Database, place: AccessTarget, uuid: string) {
  const [group] = groups.findAll(
    database,
    'uuid = ? AND organizationId = ? AND deprecated_at IS NULL',
    uuid,
    findOrganizationId(database, place) ?? null,
  )
  if (!group) throw new TavrikError('NOT_FOUND', 'There is no such person or group')
  if (findAccesses(database, place, 'groupId = ?3', group.id).length) throw new TavrikError('RESOURCE_ALREADY_EXISTS')
  return { groupId: group.id }
}

function getChangeable(access: StoredAccess | undefined): StoredAccess {
  if (!access) throw new TavrikError('NOT_FOUND')
  if (access.roleId === rules[access.resourceType as AccessTarget['resourceType']].owner)
    throw new TavrikError('FORBIDDEN')
  return access
}
const findByUuid = (database: Database, place: AccessTarget, uuid: string): StoredAccess | undefined =>
  findAccesses(database, place, 'uuid = ?3', uuid)[0]

export function updateAccess(
  writing: WriteContext,
  place: AccessTarget,
  payload: PayloadOf<'UPDATE_LIST_ACCESS'>,
): ResourceChange[] {
  requireRight(writing, place, rules[place.resourceType].assign)
  const before = getChangeable(findByUuid(writing.database, place, payload.uuid))
  const roleId = payload.roleId ?? before.roleId
  checkRole(place, roleId, { isByLink: Boolean(before.provider) })
  const change = changeAccess(writing, before, { roleId, ...readRestrictions(place, roleId, payload, before) })
  return before.provider === 'public' ? [change, notePublicAccess(writing, place.resourceId)] : [change]
}

/**
 * An access can be what keeps somebody below the role that they have around the place, or through a group: that one
 * they do not leave.
 */
function refuseRising(from: ReadContext, place: AccessTarget, left: StoredAccess): void {
  const { owner, remove } = rules[place.resourceType]
  const next: (Right & Pick<Access, 'provider'>) | undefined = findRight(from, place)
  if (!next || next.provider || permits(left, remove)) return
  const gains = findRole(owner)?.permissions.some(permission => permits(next, permission) && !permits(left, permission))
  if (gains || left.elementRestrictions || left.entryRestrictions)
    throw new TavrikError('FORBIDDEN', 'Without this access the person could do more than with it')
}

/** Everybody but the owner may also leave by themselves. */
export function removeAccess(writing: WriteContext, place: AccessTarget, { uuid }: { uuid: string }): ResourceChange[] {
  const found = findByUuid(writing.database, place, uuid)
  const isOwn = found?.userId && found.userId === writing.caller.user?.id
  if (!isOwn)
    requireRightOrManagement(writing, place, rules[place.resourceType].remove, 'deprecateOrganizationResourceAccess')
  const before = getChangeable(found)
  // A group is found in its organization by this access.
  if (before.groupId && place.resourceType === 'Organization') throw new TavrikError('FORBIDDEN')
  const change = endAccess(writing, before)
  if (isOwn) refuseRising(writing, place, before)
  return before.provider === 'public' ? [change, notePublicAccess(writing, place.resourceId)] : [change]
}
