/** Which roles and restrictions an access may have, and who may give them. */
import { isEqual, pick } from 'es-toolkit'
import { neededRights } from '#contract/rights'
import { elementRestrictionModes } from '#shared/constants/data-model/access'
import { TavrikError } from '#shared/errors/errors'
import { findRole, type Permission, type RoleId, type RoleScope } from '#shared/people/roles'
import { createUUID } from '#shared/utils/random'
import { type AccessTarget, permits } from '../rights/rights'
import type { StoredAccess } from './records'

interface Rules {
  scope: RoleScope
  owner: RoleId
  /** For whoever is given access without a word on their role. */
  usual: RoleId
  create: Permission
  assign: Permission
  remove: Permission
}
export const rules: Readonly<Record<AccessTarget['resourceType'], Rules>> = {
  List: {
    scope: 'list',
    owner: 'listOwner',
    usual: 'listAdmin',
    create: neededRights.CREATE_LIST_ACCESS,
    assign: neededRights.UPDATE_LIST_ACCESS,
    remove: neededRights.DELETE_LIST_ACCESS,
  },
  Workspace: {
    scope: 'workspace',
    owner: 'workspaceOwner',
    usual: 'workspaceAdmin',
    create: neededRights.CREATE_WORKSPACE_ACCESS,
    assign: neededRights.UPDATE_WORKSPACE_ACCESS,
    remove: neededRights.DELETE_WORKSPACE_ACCESS,
  },
  Organization: {
    scope: 'organization',
    owner: 'organizationOwner',
    usual: 'organizationAdmin',
    create: neededRights.CREATE_ORGANIZATION_ACCESS,
    assign: neededRights.UPDATE_ORGANIZATION_ACCESS,
    remove: neededRights.DELETE_ORGANIZATION_ACCESS,
  },
}

const decidesOnAccesses = ({ resourceType }: AccessTarget, roleId: string) =>
  permits({ roleId }, rules[resourceType].create)

/** Ownership is handed over, not given away here; and who comes in by a link lets nobody else in. */
export function checkRole(place: AccessTarget, roleId: string, { isByLink = false } = {}): void {
  const { scope, owner } = rules[place.resourceType]
  if (findRole(roleId)?.scope !== scope || roleId === owner || (isByLink && decidesOnAccesses(place, roleId)))
    throw new TavrikError('API_VALIDATION_FAILED', 'roleId names no role that can be given here')
}

const restrictionKeys = ['elementRestrictions', 'entryRestrictions'] as const
type Restrictions = Pick<StoredAccess, (typeof restrictionKeys)[number] | 'restrictionsId'>
export const withoutRestrictions: Restrictions = {
  elementRestrictions: null,
  entryRestrictions: null,
  restrictionsId: null,
}

/** Each time that they change they get a new name: whatever a device has copied under another one is outdated. */
export function readRestrictions(
  place: AccessTarget,
  roleId: string,
  given: object,
  before: Restrictions = {},
): Restrictions {
  const {
    elementRestrictions = before.elementRestrictions ?? null,
    entryRestrictions = before.entryRestrictions ?? null,
  } = pick(given as Restrictions, restrictionKeys)
  if (place.resourceType !== 'List' || (!elementRestrictions && !entryRestrictions)) return withoutRestrictions
  // Whoever decides on accesses could lift them.
  if (decidesOnAccesses(place, roleId))
    throw new TavrikError('API_VALIDATION_FAILED', 'This role can not be restricted')
  const isSound =
    !elementRestrictions ||
    (Object.values(elementRestrictionModes).includes(elementRestrictions.mode) &&
      Array.isArray(elementRestrictions.elementIds ?? []))
  if (!isSound) throw new TavrikError('API_VALIDATION_FAILED', 'The restrictions have no known form')
  const isSame = isEqual(
    [elementRestrictions, entryRestrictions],
    [before.elementRestrictions ?? null, before.entryRestrictions ?? null],
  )
  return { elementRestrictions, entryRestrictions, restrictionsId: isSame ? before.restrictionsId : createUUID() }
}
