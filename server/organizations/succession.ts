/**
 * Who looks after what somebody owned when the account ends. What others work in is never left without an owner: people
 * hand it over before they delete their own account, and it passes on by itself when somebody else deletes it.
 */
import { intersection, union } from 'es-toolkit'
import type { UnsettledPlace } from '#contract/leaving'
import type { User } from '#contract/users'
import { TavrikError } from '#shared/errors/errors'
import { findRole } from '#shared/people/roles'
import { endAccess, handOverOwnership } from '../accesses/accesses'
import { readPersons } from '../accesses/persons'
import { findAccesses, idsOf, placeOf } from '../accesses/records'
import { rules } from '../accesses/rules'
import { readAccount } from '../accounts/people'
import type { ResourceChange } from '../action'
import { changeList, changeWorkspace } from '../lists/changing'
import { findRecord, findRecords } from '../lists/records'
import {
  type AccessTarget,
  findOrganizationId,
  findRight,
  findUserIds,
  organizationTarget,
  type WriteContext,
  workspaceTarget,
} from '../rights/rights'
import type { Database } from '../runtime'
import { giveBranchTo } from '../workspaces/branch'
import { findLeftRunning } from './left-running'
import { organizations, ownerOf } from './records'

/** Nobody leafs through more to choose somebody. */
const maxSuccessors = 50

const keyOf = ({ resourceType, resourceId }: AccessTarget) => `${resourceType} ${resourceId}`
const ownerRoles = JSON.stringify(Object.values(rules).map(({ owner }) => owner))

/** Organizations come first: what lies in them passes to whoever owns them then. Private chats belong to both. */
const findOwned = (database: Database, userId: number): AccessTarget[] =>
  findRecords(
    database,
    'accesses',
    "deprecated_at IS NULL AND userId = ? AND roleId IN (SELECT value FROM json_each(?)) ORDER BY resourceType != 'Organization', id",
    userId,
    ownerRoles,
  )
    .map(placeOf)
    .filter(place => findOrganizationId(database, place) !== undefined)

/** The others who have an account and a part in the place. Those who may do most there come first. */
function findSuccessorIds(database: Database, place: AccessTarget, userId: number): number[] {
  const members = idsOf(
    database,
    `SELECT id FROM users WHERE registered_at IS NOT NULL AND deprecated_at IS NULL AND id != ?
      AND id IN (SELECT value FROM json_each(?)) ORDER BY id`,
    userId,
    JSON.stringify(findUserIds(database, place)),
  )
  const rankOf = (id: number) =>
    findRole(findRight({ database, caller: { user: { id } } as never }, place, { evenIfArchived: true })?.roleId)
      ?.sortOrder ?? Number.POSITIVE_INFINITY
  return members
    .map(id => ({ id, rank: rankOf(id) }))
    .sort((a, b) => a.rank - b.rank)
    .map(({ id }) => id)
}

function describePlace(database: Database, { resourceType, resourceId }: AccessTarget) {
  if (resourceType === 'Organization') return { ...organizations.get(database, resourceId), outerId: null }
  const list = resourceType === 'List' ? findRecord(database, 'lists', resourceId) : undefined
  const workspace = list ? undefined : findRecord(database, 'workspaces', resourceId)
  const record = list ?? workspace
  return record && { ...record, outerId: list?.workspaceId ?? workspace?.parentWorkspaceId ?? null }
}

/** An organization is settled while somebody else can look after its members. */
const isSettledOrganization = (database: Database, { resourceType, resourceId }: AccessTarget, userId: number) =>
  resourceType === 'Organization' &&
  findUserIds(database, organizationTarget(resourceId), 'updateOrganizationUsers').some(
    id => id !== userId && findSuccessorIds(database, organizationTarget(resourceId), userId).includes(id),
  )

/**
 * People with real accounts would have nobody who can help them. Colleagues come first: the one who stands there at first
 * may well be taken.
 */
function findUnsettledServer(database: Database, { id: userId, isSuperAdmin, organizationId }: User): UnsettledPlace[] {
  const real = 'isSample = 0 AND registered_at IS NOT NULL AND deprecated_at IS NULL AND id != ?'
  if (!isSuperAdmin || idsOf(database, `SELECT id FROM users WHERE isSuperAdmin = 1 AND ${real}`, userId).length)
    return []
  const others = idsOf(database, `SELECT id FROM users WHERE ${real} ORDER BY registered_at`, userId)
  const colleagues = organizationId ? findSuccessorIds(database, organizationTarget(organizationId), userId) : []
  const successors = union(intersection(colleagues, others), others)
    .slice(0, maxSuccessors)
    .flatMap(id => readPersons(database, [id]))
  return successors.length ? [{ resourceType: 'Server', resourceId: 0, name: '', successors, contents: [] }] : []
}

export function findUnsettledPlaces(database: Database, user: User): UnsettledPlace[] {
  const userId = user.id
  const places = new Map<string, UnsettledPlace & { outerKey?: string }>()
  const administered = findRecords(
    database,
    'accesses',
    "deprecated_at IS NULL AND userId = ? AND resourceType = 'Organization' AND roleId = 'organizationAdmin'",
    userId,
  ).map(placeOf)
  for (const place of [...administered, ...findOwned(database, userId)]) {
    const described = describePlace(database, place)
    if (!described || ('deprecated_at' in described && described.deprecated_at)) continue
    if (isSettledOrganization(database, place, userId)) continue
    const successorIds = findSuccessorIds(database, place, userId)
    if (!successorIds.length) continue
    const isOpenToOuter = 'visibility' in described && described.visibility === 1 && described.outerId !== null
    places.set(keyOf(place), {
      ...place,
      name: described.name,
      successors: successorIds.slice(0, maxSuccessors).flatMap(id => readPersons(database, [id])),
      contents: [],
      ...(isOpenToOuter && { outerKey: keyOf(workspaceTarget(described.outerId as number)) }),
    })
  }
  const outermost = findUnsettledServer(database, user)
  for (const { outerKey, ...place } of places.values()) {
    let around = places.get(outerKey ?? '')
    while (around?.outerKey && places.has(around.outerKey)) around = places.get(around.outerKey)
    const { resourceType, resourceId } = place
    if (around) around.contents.push({ resourceType, resourceId })
    else outermost.push(place)
  }
  return outermost
}

/** `user`: as they were before. */
export function requireSettled(database: Database, user: User): void {
  if (findUnsettledPlaces(database, user).length) {
    const why = 'Others work in what you look after: hand it over before you delete your account.'
    throw new TavrikError('NOT_ELIGIBLE', why, why)
  }
}

function noteOwner(
  writing: WriteContext,
  { resourceType, resourceId }: AccessTarget,
  userId: number,
): ResourceChange[] {
  if (resourceType === 'List') return changeList(writing, resourceId, { created_by: userId }).changes
  if (resourceType === 'Workspace') return changeWorkspace(writing, resourceId, { created_by: userId }).changes
  return []
}

export const handOver = (writing: WriteContext, place: AccessTarget, successorId: number): ResourceChange[] => [
  ...noteOwner(writing, place, successorId),
  ...handOverOwnership(writing, place, successorId),
]

function findSuccessor(database: Database, place: AccessTarget, userId: number, managedBy: number | null | undefined) {
  const owners =
    place.resourceType === 'Organization'
      ? []
      : [findOrganizationId(database, place), managedBy].map(id => ownerOf(database, id))
  return [...owners, ...findSuccessorIds(database, place, userId)].find(id => id !== undefined && id !== userId)
}

const forgottenName = 'Deleted user'
const ownerIn = (database: Database, workspaceId: number | null | undefined): number | undefined =>
  workspaceId
    ? (findAccesses(database, workspaceTarget(workspaceId), "roleId = 'workspaceOwner'")[0]?.userId ?? undefined)
    : undefined

/**
 * An organization that nobody took over has nobody left. What others own in it moves to their own organizations, with
 * all that lies in it. The rest no longer bears the person's name.
 */
function leaveEmpty(writing: WriteContext, organizationId: number, userId: number): ResourceChange[] {
  const { database, now } = writing
  const isOthers = (workspaceId: number | null | undefined) => {
    const ownerId = ownerIn(database, workspaceId)
    return ownerId !== undefined && ownerId !== userId
  }
  const outermost = findRecords(
    database,
    'workspaces',
    "organizationId = ? AND resourceType != 'privateChat'",
    organizationId,
  ).filter(({ id, parentWorkspaceId }) => isOthers(id) && !isOthers(parentWorkspaceId))
  const moved = outermost.flatMap(workspace => {
    const id = workspace.id
    const home = readAccount(database, ownerIn(database, id) as number)?.organizationId
    const { changes } = changeWorkspace(writing, id, { organizationId: home, parentWorkspaceId: null })
    return [...changes, ...giveBranchTo(writing, id, home)]
  })
  const before = organizations.get(database, organizationId)
  const after = organizations.change(database, organizationId, { name: forgottenName, updated_at: now })
  return [...moved, { resource: 'ORGANIZATION', before, after }]
}

/**
 * What the person owned passes to whoever owns its organization, and they are a member nowhere. What nobody else knows
 * of stays as it is. `managedBy` is the organization that manages the account.
 */
export function passOn(writing: WriteContext, userId: number, managedBy: number | null | undefined): ResourceChange[] {
  const { database } = writing
  const goOn = findLeftRunning(database, userId)
  const owned = findOwned(database, userId)
  const kept = new Set<string>()
  const passed = owned.flatMap(place => {
    const successorId = findSuccessor(database, place, userId, managedBy)
    if (successorId === undefined) {
      kept.add(keyOf(place))
      return []
    }
    return handOver(writing, place, successorId)
  })
  const memberships = findRecords(database, 'accesses', 'deprecated_at IS NULL AND userId = ? ORDER BY id', userId)
  const ended = memberships.filter(access => {
    const place = placeOf(access)
    return !kept.has(keyOf(place)) && findOrganizationId(database, place) !== undefined
  })
  const emptied = owned.filter(place => place.resourceType === 'Organization' && kept.has(keyOf(place)))
  return [
    ...passed,
    ...ended.map(access => endAccess(writing, access)),
    ...emptied.flatMap(({ resourceId }) => leaveEmpty(writing, resourceId, userId)),
    ...goOn(writing),
  ]
}
