/** Moves accounts and workspaces into organizations, for people who ask the platform's staff. */
import type { StaffOrganization, StaffWorkspace } from '#contract/staff'
import { TavrikError } from '#shared/errors/errors'
import { getAccount } from '../accesses/persons'
import { idsOf } from '../accesses/records'
import type { ResourceChange } from '../action'
import { changeWorkspace } from '../lists/changing'
import { getRecord } from '../lists/records'
import { addMember, moveAccount } from '../organizations/members'
import { organizations } from '../organizations/records'
import type { WriteContext } from '../rights/rights'
import type { AnyCall } from '../routes'
import type { Database } from '../runtime'
import { giveBranchTo } from '../workspaces/branch'
import { showOrganization } from './people'

/** Whose owner has deleted their account, and left nobody to take over: what went there would be lost. */
function requireOwner(database: Database, organizationId: number): void {
  organizations.get(database, organizationId)
  const owners = `SELECT users.id FROM accesses JOIN users ON users.id = userId WHERE resourceType = 'Organization' AND resourceId = ?
    AND roleId = 'organizationOwner' AND accesses.deprecated_at IS NULL AND users.deprecated_at IS NULL`
  if (idsOf(database, owners, organizationId).length) return
  const why = 'Nobody is left in this organization.'
  throw new TavrikError('NOT_ELIGIBLE', why, why)
}

/** The account is managed by this organization from now on. Where else the person is a member stays as it was. */
function takeIn(writing: WriteContext, organizationId: number, userId: number): ResourceChange[] {
  const { database } = writing
  if (getAccount(database, userId).organizationId === organizationId) return []
  return [
    ...moveAccount(writing, userId, organizationId),
    ...addMember(writing, organizationId, userId, { roleId: 'organizationUser' }),
  ]
}

export function transferUser(call: AnyCall, organizationId: number, userId: number): Promise<StaffOrganization> {
  const { database, write } = call
  requireOwner(database, organizationId)
  const answer = () => showOrganization(database, organizationId)
  return write(
    ({ now }) => {
      const changes = takeIn({ ...call, now }, organizationId, userId)
      return { result: answer(), changes }
    },
    { onRepeat: answer },
  )
}

/** In steps, since a domain may have thousands. Whoever is there already stays as they are, so it can be repeated. */
const movedAtOnce = 50

export async function transferDomain(call: AnyCall, organizationId: number, given: string): Promise<StaffOrganization> {
  const { database, write } = call
  requireOwner(database, organizationId)
  const domain = given.trim().replace(/^@+/, '').toLowerCase()
  // An empty one would take everybody along.
  if (!/^[^\s@]+\.[^\s@.]+$/.test(domain)) {
    const why = 'This is no mail domain. Name one such as example.org'
    throw new TavrikError('API_VALIDATION_FAILED', why, why)
  }
  const userIds = idsOf(
    database,
    `SELECT id FROM users WHERE organizationId != ?1 AND registered_at IS NOT NULL AND deprecated_at IS NULL
      AND id IN (SELECT userId FROM emails WHERE isVerified = 1 AND lower(substr(email, -length(?2) - 1)) = '@' || ?2) ORDER BY id`,
    organizationId,
    domain,
  )
  for (let from = 0; from < userIds.length; from += movedAtOnce) {
    await write(({ now }) => ({
      result: undefined,
      changes: userIds.slice(from, from + movedAtOnce).flatMap(id => takeIn({ ...call, now }, organizationId, id)),
    }))
  }
  return showOrganization(database, organizationId)
}

/** With all that lies in it. Its owner stays, and the workspace around it stays behind. */
export function transferWorkspace(call: AnyCall, workspaceId: number, organizationId: number): Promise<StaffWorkspace> {
  const { database, write } = call
  requireOwner(database, organizationId)
  const answer = () => {
    const { id, name, organizationId: held, created_by } = getRecord(database, 'workspaces', workspaceId)
    return { id, name, organizationId: held, created_by }
  }
  return write(
    ({ now }) => {
      const writing = { ...call, now }
      const before = getRecord(database, 'workspaces', workspaceId)
      if (before.resourceType === 'privateChat') throw new TavrikError('NOT_ELIGIBLE')
      if (before.organizationId === organizationId) return { result: answer() }
      const { changes } = changeWorkspace(writing, workspaceId, { organizationId, parentWorkspaceId: null })
      changes.push(...giveBranchTo(writing, workspaceId, organizationId))
      return { result: answer(), changes }
    },
    { onRepeat: answer },
  )
}
