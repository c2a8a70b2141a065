/** Giving people a role in a list or workspace, changing it, and taking it back. */
import { isEqual, pick } from 'es-toolkit'
import type { Access, Accesses, OwnAccess } from '#contract/accesses'
import type { PublicUser } from '#contract/accounts'
import type { PayloadOf } from '#contract/define'
import { elementRestrictionModes } from '#shared/constants/data-model/access'
import { TavrikError } from '#shared/errors'
import { isFilterTree } from '#shared/filters/check-tree'
import { createUUID } from '#shared/random'
import { type Permission, roles } from '#shared/roles'
import { readAccount, toPublicUser } from '../accounts/people'
import type { Change } from '../action'
import { addRecord, changeRecord, findRecords } from '../lists/records'
import { type Place, permits, requireRight, type Writing } from '../lists/rights'
import type { Database } from '../runtime'

interface Rules {
  scope: 'list' | 'workspace'
  owner: string
  /** For whoever is given access without a word on his role. */
  usual: string
  create: Permission
  assign: Permission
  remove: Permission
}
const rules: Readonly<Record<Place['resourceType'], Rules>> = {
  List: {
    scope: 'list',
    owner: 'listOwner',
    usual: 'listAdmin',
    create: 'createListAccesses',
    assign: 'assignRolesInList',
    remove: 'deprecateListAccesses',
  },
  Workspace: {
    scope: 'workspace',
    owner: 'workspaceOwner',
    usual: 'workspaceAdmin',
    create: 'createWorkspaceAccesses',
    assign: 'assignRolesInWorkspace',
    remove: 'deprecateWorkspaceAccesses',
  },
}

/** As others read it. */
function toAccess({ restrictionsId: _, ...access }: Access & { restrictionsId?: string | null }): Access {
  return access.resourceType === 'List' ? { ...access, listId: access.resourceId } : { ...access, workspaceId: access.resourceId }
}

export function readAccesses(database: Database, { resourceType, resourceId }: Place): Accesses {
  const accesses = findRecords(database, 'accesses', 'resourceType = ? AND resourceId = ? AND deprecated_at IS NULL ORDER BY id', resourceType, resourceId)
  return { accesses: accesses.map(toAccess), users: accesses.flatMap(({ userId }) => readPerson(database, userId as number) ?? []), groups: [] }
}

function readPerson(database: Database, id: number): PublicUser | undefined {
  const account = readAccount(database, id)
  return account && toPublicUser(account)
}

/** Whoever makes a list or workspace owns it. */
export const giveOwnerAccess = (writing: Writing, place: Place, userId: number): Access =>
  add(writing, place, { uuid: createUUID(), userId, roleId: rules[place.resourceType].owner })

const add = ({ database, now }: Writing, place: Place, access: Pick<Access, 'uuid' | 'userId' | 'roleId'> & Restrictions): Access =>
  toAccess(addRecord(database, 'accesses', { ...place, ...access, created_at: now, updated_at: now }))

/** Ownership is handed over, not given away here. */
function checkRole({ resourceType }: Place, roleId: string): void {
  const { scope, owner } = rules[resourceType]
  const isFitting = Object.hasOwn(roles, roleId) && roles[roleId as keyof typeof roles].scope === scope
  if (!isFitting || roleId === owner) throw new TavrikError('API_VALIDATION_FAILED', 'roleId names no role that can be given here')
}

type Restrictions = Pick<Access, 'elementRestrictions' | 'entryRestrictions'> & { restrictionsId?: string | null }

/** Each time that they change they get a new name: whatever a device has copied under another one is outdated. */
function readRestrictions(place: Place, roleId: string, given: object, before: Restrictions = {}): Restrictions {
  const { elementRestrictions = null, entryRestrictions = null } = { ...pick(before, restrictionKeys), ...pick(given as Restrictions, restrictionKeys) }
  if (!elementRestrictions && !entryRestrictions) return { elementRestrictions, entryRestrictions, restrictionsId: null }
  // Whoever decides on accesses could lift them.
  if (permits({ roleId }, rules[place.resourceType].create)) throw new TavrikError('API_VALIDATION_FAILED', 'This role can not be restricted')
  const isSound =
    (!elementRestrictions || Object.values(elementRestrictionModes).includes(elementRestrictions.mode)) &&
    (!entryRestrictions || isFilterTree(entryRestrictions.filter))
  if (!isSound) throw new TavrikError('API_VALIDATION_FAILED', 'The restrictions have no known form')
  const isSame = isEqual([elementRestrictions, entryRestrictions], [before.elementRestrictions ?? null, before.entryRestrictions ?? null])
  return { elementRestrictions, entryRestrictions, restrictionsId: isSame ? before.restrictionsId : createUUID() }
}
const restrictionKeys = ['elementRestrictions', 'entryRestrictions'] as const

export function createAccess(writing: Writing, place: Place, payload: PayloadOf<'CREATE_LIST_ACCESS'>) {
  const { database } = writing
  const { create, usual } = rules[place.resourceType]
  requireRight(writing, place, create)
  const { roleId = usual, userUUID } = payload
  checkRole(place, roleId)
  const found = database.prepare('SELECT id FROM users WHERE uuid = ? AND deprecated_at IS NULL').get(userUUID ?? null) as { id: number } | undefined
  if (!found) throw new TavrikError('NOT_FOUND', 'There is no such person')
  if (findAccessOf(database, place, found.id)) throw new TavrikError('RESOURCE_ALREADY_EXISTS')
  const access = add(writing, place, { uuid: payload.uuid, userId: found.id, roleId, ...readRestrictions(place, roleId, payload) })
  return {
    result: { access, users: [readPerson(database, found.id) as PublicUser], groups: [] },
    changes: [{ resource: 'ACCESS', after: access }] satisfies Change[],
  }
}

const findAccessOf = (database: Database, { resourceType, resourceId }: Place, userId: number) =>
  findRecords(database, 'accesses', 'resourceType = ? AND resourceId = ? AND userId = ? AND deprecated_at IS NULL', resourceType, resourceId, userId)[0]

function getAccess(database: Database, { resourceType, resourceId }: Place, uuid: string) {
  const [access] = findRecords(
    database,
    'accesses',
    'resourceType = ? AND resourceId = ? AND uuid = ? AND deprecated_at IS NULL',
    resourceType,
    resourceId,
    uuid,
  )
  if (!access) throw new TavrikError('NOT_FOUND')
  return access
}

export function updateAccess(writing: Writing, place: Place, payload: PayloadOf<'UPDATE_LIST_ACCESS'>) {
  const { assign, owner } = rules[place.resourceType]
  requireRight(writing, place, assign)
  const before = getAccess(writing.database, place, payload.uuid)
  if (before.roleId === owner) throw new TavrikError('FORBIDDEN')
  const roleId = payload.roleId ?? before.roleId
  checkRole(place, roleId)
  return change(writing, before, { roleId, ...readRestrictions(place, roleId, payload, before) })
}

/** Everybody but the owner may also leave by himself. */
export function removeAccess(writing: Writing, place: Place, { uuid }: { uuid: string }) {
  const { remove, owner } = rules[place.resourceType]
  const before = getAccess(writing.database, place, uuid)
  if (before.userId !== writing.caller.user?.id) requireRight(writing, place, remove)
  if (before.roleId === owner) throw new TavrikError('FORBIDDEN')
  return change(writing, before, { deprecated_at: writing.now })
}

function change({ database, now }: Writing, before: Access, values: Partial<Access> & Restrictions) {
  const access = toAccess(changeRecord(database, 'accesses', before.id as number, { ...values, updated_at: now }))
  return { result: { access }, changes: [{ resource: 'ACCESS', before: toAccess(before), after: access }] satisfies Change[] }
}

/** For a write that arrives again. */
export function readAccessAgain(database: Database, uuid: string) {
  const [access] = findRecords(database, 'accesses', 'uuid = ?', uuid)
  if (!access) throw new TavrikError('NOT_FOUND')
  return { access: toAccess(access), users: [readPerson(database, access.userId as number)].flatMap(person => person ?? []), groups: [] }
}

export function readOwnAccesses(database: Database, userId: number): OwnAccess[] {
  const accesses = findRecords(database, 'accesses', 'userId = ? AND deprecated_at IS NULL ORDER BY id', userId)
  return accesses.map(access => pick(access, ['resourceType', 'resourceId', 'userId', 'roleId', 'updated_at']))
}
