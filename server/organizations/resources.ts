/** All that an organization has, for its administrators. */
import type { List, Workspace } from '#contract/lists'
import type { Member, OrganizationResources } from '#contract/organizations'
import { endAccess } from '../accesses/accesses'
import { getAccount, toPerson } from '../accesses/persons'
import { type AccessTarget, findAccesses, findAccessOf, toAccess } from '../accesses/records'
import { rules } from '../accesses/rules'
import type { ResourceChange } from '../action'
import { findRecords } from '../lists/records'
import { showList } from '../lists/show-list'
import { listTarget, organizationTarget, type ReadContext, type WriteContext, workspaceTarget } from '../rights/rights'
import type { Database } from '../runtime'
import { findKnownEmails } from './known-emails'
import { findLeftRunning } from './left-running'
import { findMemberIds, ownerOf, readGroupsOf } from './records'
import { handOver } from './succession'

/** Private chats are nobody's business. */
const own = "organizationId = ? AND resourceType != 'privateChat'"
const readContents = (database: Database, organizationId: number) => ({
  workspaces: findRecords(database, 'workspaces', `${own} ORDER BY id`, organizationId),
  lists: findRecords(
    database,
    'lists',
    `workspaceId IN (SELECT id FROM workspaces WHERE ${own}) ORDER BY id`,
    organizationId,
  ),
})
const placesOf = (workspaces: readonly Workspace[], lists: readonly List[]): AccessTarget[] => [
  ...workspaces.map(({ id }) => workspaceTarget(id)),
  ...lists.map(({ id }) => listTarget(id)),
]

const provisioned = "SELECT 1 FROM accountOrigins WHERE userId = ? AND provider IN ('scim', 'saml')"

const lastUse = 'SELECT max(last_at) AS at FROM activeDays WHERE userId = ?'

function readMember(from: ReadContext, organizationId: number, userId: number, isGuest: boolean): Member {
  const { database } = from
  const account = getAccount(database, userId, { evenIfDeleted: true })
  const isManaged = account.organizationId === organizationId
  const emails = findKnownEmails(from, organizationId, account)
  return {
    ...toPerson(account),
    emails: emails.map(({ email, isPrimary, isVerified }) => ({ email, isPrimary, isVerified })),
    ...(isManaged && {
      appInstances: account.appInstances,
      provisioned: database.prepare(provisioned).get(userId) !== undefined,
      isDeactivated: Boolean(account.deactivated_at),
      last_seen: (database.prepare(lastUse).get(userId) as { at: string | null }).at ?? undefined,
    }),
    roleId: findAccessOf(database, organizationTarget(organizationId), userId)?.roleId,
    isGuest,
  }
}

export const readMembers = (from: ReadContext, organizationId: number): Member[] =>
  findMemberIds(from.database, organizationId).map(id => readMember(from, organizationId, id, false))

export function readResources(from: ReadContext, organizationId: number): OrganizationResources {
  const { database } = from
  const all = readContents(database, organizationId)
  const workspaces = all.workspaces.filter(({ deprecated_at }) => !deprecated_at)
  const lists = all.lists.filter(({ deprecated_at }) => !deprecated_at)
  const accesses = [organizationTarget(organizationId), ...placesOf(workspaces, lists)]
    .flatMap(place => findAccesses(database, place, 'provider IS NULL ORDER BY id'))
    .map(access => ({ ...toAccess(access), accessType: access.resourceType }))
  const users = readMembers(from, organizationId)
  const guestIds = new Set(accesses.flatMap(({ userId }) => userId ?? []))
  for (const { id } of users) guestIds.delete(id)
  const roleOf = (id: number) =>
    accesses.find(({ groupId, accessType }) => groupId === id && accessType === 'Organization')?.roleId
  return {
    users,
    externalUsers: [...guestIds].map(id => readMember(from, organizationId, id, true)),
    groups: readGroupsOf(database, organizationId).map(group => ({ ...group, roleId: roleOf(group.id) })),
    accesses,
    workspaces,
    lists: lists.map(list => showList(from, list)),
  }
}

/**
 * Also from what is archived. What they own passes to whoever owns the organization: else it would stay open to them alone,
 * after they have left. Whoever only loses an app keeps it.
 */
export function removeFromResources(
  writing: WriteContext,
  organizationId: number,
  userId: number,
  appType: string | undefined,
): ResourceChange[] {
  const { database } = writing
  const { workspaces, lists } = readContents(database, organizationId)
  const isOfApp = ({ ownerAppType }: List | Workspace) => appType === undefined || (ownerAppType ?? 'base') === appType
  const successorId = appType === undefined ? ownerOf(database, organizationId) : undefined
  const isManaged = getAccount(database, userId, { evenIfDeleted: true }).organizationId === organizationId
  const goOn = isManaged && successorId !== undefined ? findLeftRunning(database, userId, organizationId) : undefined
  const passed = placesOf(workspaces.filter(isOfApp), lists.filter(isOfApp)).flatMap(place => {
    const isOwner = findAccessOf(database, place, userId)?.roleId === rules[place.resourceType].owner
    if (isOwner && (successorId === undefined || successorId === userId)) return []
    const handed = isOwner && successorId !== undefined ? handOver(writing, place, successorId) : []
    const access = findAccessOf(database, place, userId)
    return access ? [...handed, endAccess(writing, access)] : handed
  })
  return [...passed, ...(goOn?.(writing) ?? [])]
}
