/** Organizations as people are told of them, and the changes of their own records. */
import { omit } from 'es-toolkit'
import type { Organization, OrganizationsContainer } from '#contract/organizations'
import { neededRights } from '#contract/rights'
import { idsOf } from '../accesses/records'
import type { ResourceChange } from '../action'
import { getRecord } from '../lists/records'
import { findBorders } from '../rights/borders'
import {
  findRight,
  findSeenPlaces,
  organizationTarget,
  permits,
  type ReadContext,
  requireRight,
  type WriteContext,
} from '../rights/rights'
import { findMemberIds, findOrganizationIdsOf, organizations } from './records'

/** How people get in from outside, which concerns only its administrators. */
export const entrances = [
  'samlIsEnabled',
  'samlLoginUrl',
  'samlEntityId',
  'samlCertificate',
  'samlProvisionUsers',
  'scimIsEnabled',
  'scimSecretCreated_at',
  'samlSetBy',
  'samlEntitySetBy',
  'samlCertificateSetBy',
] as const satisfies readonly (keyof Organization)[]

/** Guests learn nothing of its members, and only its administrators from where it can be reached. */
export function readOrganization(from: ReadContext, id: number): Organization {
  const organization = organizations.get(from.database, id)
  const right = findRight(from, organizationTarget(id))
  const told = permits(right, 'getOrganizationDetails')
    ? organization
    : { ...omit(organization, entrances), settings: omit(organization.settings, ['ipAddressRestrictions']) }
  return {
    ...told,
    ...(right && { roleId: right.roleId, volumeDetails: { userIds: findMemberIds(from.database, id) } }),
  }
}

const ofPlaces = `SELECT organizationId AS id FROM workspaces WHERE organizationId IS NOT NULL AND deprecated_at IS NULL AND id IN (
  SELECT value FROM json_each(?) UNION SELECT workspaceId FROM lists WHERE deprecated_at IS NULL AND id IN (SELECT value FROM json_each(?)))`

/** Those that somebody belongs to, or works in as a guest. */
export function readOrganizations(from: ReadContext): OrganizationsContainer {
  const { database, caller } = from
  const { workspaceIds, listIds } = findSeenPlaces(from)
  const borders = findBorders(database, caller)
  const ownIds = findOrganizationIdsOf(database, caller.user?.id ?? 0)
  const ids = new Set([
    ...ownIds.filter(id => !borders?.isClosed(id)),
    ...idsOf(database, ofPlaces, JSON.stringify(workspaceIds), JSON.stringify(listIds)),
  ])
  return {
    organizations: [...ids].sort((a, b) => a - b).map(id => readOrganization(from, id)),
    primaryOrganizationId: caller.user?.organizationId as number,
    ...(ownIds.some(id => borders?.isBarred(id)) && { isRestrictedHere: true }),
  }
}

export function changeOrganization(
  writing: WriteContext,
  id: number,
  values: Partial<Organization>,
): { result: Organization; changes: ResourceChange[] } {
  requireRight(writing, organizationTarget(id), neededRights.UPDATE_ORGANIZATION)
  const before = readOrganization(writing, id)
  organizations.change(writing.database, id, { ...values, updated_at: writing.now })
  const after = readOrganization(writing, id)
  return { result: after, changes: [{ resource: 'ORGANIZATION', before, after }] }
}

interface NewWorkspace {
  parentWorkspaceId?: number | null
  organizationId?: number | null
  resourceType?: string
}
/**
 * That of the workspace around it, else the one that is named, else the caller's own. Whether they may make it there is
 * checked.
 */
export function organizationOfNewWorkspace(
  from: ReadContext,
  { parentWorkspaceId, organizationId, resourceType }: NewWorkspace,
): number {
  if (parentWorkspaceId) return getRecord(from.database, 'workspaces', parentWorkspaceId).organizationId as number
  const id = organizationId ?? (from.caller.user?.organizationId as number)
  const isChat = resourceType === 'groupChat' || resourceType === 'privateChat'
  requireRight(
    from,
    organizationTarget(id),
    isChat ? 'createChatInOrganization' : neededRights.CREATE_WORKSPACE.organizationId,
  )
  return id
}
