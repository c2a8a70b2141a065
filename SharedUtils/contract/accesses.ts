/** Who may do what in a list, workspace or organization, and what of a list somebody does not see. */
import { based } from '#contract/base'
import { actions, commands, integer, loaders, requests, resources, string, type } from '#contract/define'
import type { FilterTree } from '#contract/entries'
import type { Group } from '#contract/groups'
import type { List, Stored } from '#contract/lists'
import { invitedPerson, type Person } from '#contract/people'
import type { User } from '#contract/users'
import { ids, uuid } from '#contract/values'
import type { AccessProvider, AccessType, ElementRestrictionMode } from '#shared/constants/data-model/access'
import { isFilterTree } from '#shared/filters/check-tree'

/** Which fields are hidden, or the only ones shown. */
export interface ElementRestrictions {
  mode: ElementRestrictionMode
  elementIds?: number[]
}
/** Only entries that match are shown. */
export interface EntryRestrictions {
  filter: FilterTree
}

/** Gives a role to one person, to a group, or to everybody who comes by the provider. */
export interface Access extends Stored {
  resourceType: AccessType
  resourceId: number
  listId?: number
  workspaceId?: number
  organizationId?: number
  userId?: number | null
  groupId?: number | null
  provider?: AccessProvider | null
  providerData?: { name: string; expires_at: string | null } | null
  roleId: string
  elementRestrictions?: ElementRestrictions | null
  entryRestrictions?: EntryRestrictions | null
}
/** What people know of their own accesses. Of restrictions to some entries only that there are any: their filter is empty. */
export type OwnAccess = Pick<
  Access,
  'resourceType' | 'resourceId' | 'userId' | 'roleId' | 'updated_at' | 'entryRestrictions'
>
/** With the access that counts for this person. */
export type UserWithAccess = User & { access: Access }

/** Whom accesses reach: also the subgroups of their groups, and the people in all of these. */
export interface Recipients {
  users: Person[]
  groups: Group[]
}
export interface Accesses extends Recipients {
  accesses: Access[]
}
export interface ChangedAccess {
  access: Access
}
export interface CreatedAccess extends ChangedAccess, Recipients {}

export interface PasswordData {
  name: string
  password: string
  expires_at?: string | null
}
const isPasswordData = ({ name, password, expires_at = null }: Partial<Record<keyof PasswordData, unknown>>) =>
  typeof name === 'string' &&
  typeof password === 'string' &&
  password !== '' &&
  (expires_at === null || (typeof expires_at === 'string' && !Number.isNaN(Date.parse(expires_at))))

/** Somebody who is to get access to a list or workspace that is still being made. */
export interface PreparedAccess {
  /** The same person has the same one. */
  key: string
  user?: User
  invite?: { name: string; email: string; inviteToOrganization?: boolean }
}

const anyRole = { roleId: { type: ['string', 'absent'] } } as const
/** What an undo takes back is named as `roleId`, too: null where the list was closed. */
const publicRole = { ...anyRole, ...based } as const
const newAccess = {
  uuid,
  /** Without one the person administers the list or workspace. */
  ...anyRole,
  userUUID: { ...uuid, type: ['string', 'null'], default: null },
  groupUUID: { ...uuid, type: ['string', 'null'], default: null },
} as const
const byPassword = {
  provider: {
    type: ['string', 'absent'],
    customCheck: (provider?: string) => provider === undefined || provider === 'password',
  },
  providerData: {
    type: ['object', 'absent'],
    isAnyJson: true,
    isSecret: true,
    customCheck: (given?: object) => !given || isPasswordData(given),
  },
} as const
const restrictions = {
  elementRestrictions: {
    type: ['object', 'null', 'absent'],
    fields: { mode: string, elementIds: { ...ids, type: ['array', 'absent'] } },
  },
  entryRestrictions: {
    type: ['object', 'null', 'absent'],
    isAnyJson: true,
    customCheck: (given: Partial<EntryRestrictions> | null | undefined) => !given || isFilterTree(given.filter),
  },
} as const

const listId = integer
const workspaceId = integer
const organizationId = integer
/** Each answers with all accesses of its place. */
const result = type<readonly Access[]>()
const ofList = { resource: 'ACCESSES_PER_LIST', result } as const
const ofWorkspace = { resource: 'ACCESSES_PER_WORKSPACE', result } as const
const ofOrganization = { resource: 'ACCESSES_PER_ORGANIZATION', result } as const
const onList = { resource: 'LIST', result: type<List>() } as const

export const accessActions = actions({
  CREATE_LIST_ACCESS: { ...ofList, payload: { ...newAccess, ...byPassword, ...restrictions } },
  UPDATE_LIST_ACCESS: { ...ofList, payload: { uuid, ...anyRole, ...restrictions } },
  DELETE_LIST_ACCESS: { ...ofList, payload: { uuid } },
  /** The replacement gets the other one's access, and their place in the entries. */
  REPLACE_LIST_USER: { ...ofList, payload: { userId: integer, replacementUserId: integer } },
  CREATE_WORKSPACE_ACCESS: { ...ofWorkspace, payload: newAccess },
  UPDATE_WORKSPACE_ACCESS: { ...ofWorkspace, payload: { uuid, ...anyRole } },
  DELETE_WORKSPACE_ACCESS: { ...ofWorkspace, payload: { uuid } },
  CREATE_ORGANIZATION_ACCESS: { ...ofOrganization, payload: { uuid, userId: integer, roleId: string } },
  UPDATE_ORGANIZATION_ACCESS: { ...ofOrganization, payload: { uuid, roleId: string } },
  DELETE_ORGANIZATION_ACCESS: { ...ofOrganization, payload: { uuid } },
  /** Opens the list to everybody, signed in or not. Without a role they read it. */
  PUBLISH_LIST: { ...onList, payload: publicRole },
  UNPUBLISH_LIST: { ...onList, payload: based },
})
export const usualPublicRoleId = 'readOnlyListUser'

const all = { answer: type<Accesses>() }
const created = { answer: type<CreatedAccess>() }
const changed = { answer: type<ChangedAccess>() }

export const accessRequests = requests({
  /**
   * For each place the one that counts: the person's own, else the strongest of their groups, else the one whose
   * password they gave.
   */
  'GET users/me/sync-accesses': { isOpenToGuests: true, answer: type<OwnAccess[]>() },
  /** Answers with the person, who is made a member: somebody new gets a mail with the way in. */
  'POST lists/:listAllId/invites': { body: invitedPerson, answer: type<Person>() },
  'POST workspaces/:workspaceAllId/invites': { body: invitedPerson, answer: type<Person>() },
  /** Members who have not come yet. */
  'GET lists/:listAllId/invites': { answer: type<Person[]>() },

  'GET lists/:listAllId/accesses': { ...all, isOpenToGuests: true },
  'POST lists/:listAllId/accesses': { ...created, body: accessActions.CREATE_LIST_ACCESS.payload },
  'PUT lists/:listAllId/accesses/:accessAllId': { ...changed, body: { ...anyRole, ...restrictions } },
  'DELETE lists/:listAllId/accesses/:accessAllId': changed,
  'PUT lists/:listAllId/users/:userId/replace': { ...all, body: { replacementUserId: integer } },
  'PUT lists/:listAllId/publish': { body: publicRole, answer: type<List>() },
  'PUT lists/:listAllId/unpublish': { query: based, answer: type<List>() },

  'GET workspaces/:workspaceAllId/accesses': all,
  'POST workspaces/:workspaceAllId/accesses': { ...created, body: newAccess },
  'PUT workspaces/:workspaceAllId/accesses/:accessAllId': { ...changed, body: anyRole },
  'DELETE workspaces/:workspaceAllId/accesses/:accessAllId': changed,
  'DELETE workspaces/:workspaceAllId/users/:userAllId': changed,

  'GET organizations/:organizationId/accesses': all,
  'POST organizations/:organizationId/accesses': { ...created, body: accessActions.CREATE_ORGANIZATION_ACCESS.payload },
  'PUT organizations/:organizationId/accesses/:accessAllId': { ...changed, body: { roleId: string } },
  'DELETE organizations/:organizationId/accesses/:accessAllId': changed,
})

export const accessResources = resources({
  ACCESS: { resourceType: string, resourceId: integer },
  ACCESSES_PER_LIST: { listId },
  ACCESSES_PER_WORKSPACE: { workspaceId },
  ACCESSES_PER_ORGANIZATION: { organizationId },
})

const params = { includeParentAccesses: { type: 'boolean', default: false } } as const
const loadsAccesses = {
  load: { params, result },
  resolveUsers: { params, result: type<UserWithAccess[]>() },
} as const
export const accessLoaders = loaders({
  ACCESSES: { load: { result: type<readonly OwnAccess[]>() } },
  /** What gives the person their role there: it may be that of a workspace around it, or the public one. */
  ACCESS: { load: { result: type<Pick<OwnAccess, 'roleId'> & Partial<Access>>() } },
  ACCESSES_PER_LIST: loadsAccesses,
  ACCESSES_PER_WORKSPACE: loadsAccesses,
  ACCESSES_PER_ORGANIZATION: { load: { result } },
})

export const accessCommands = commands({
  syncAccesses: {
    params: { skipSynchronizationOfResourcesForAccesses: { type: ['boolean', 'absent'] } },
    result: type<readonly OwnAccess[]>(),
  },
})

declare module '#contract/define' {
  interface Resources {
    /** The person's own, one for each list, workspace and organization where there is one. */
    ACCESSES: readonly OwnAccess[]
    ACCESS: OwnAccess
    ACCESSES_PER_LIST: readonly Access[]
    ACCESSES_PER_WORKSPACE: readonly Access[]
    ACCESSES_PER_ORGANIZATION: readonly Access[]
  }
  interface ResourceIdentifiers extends AccessResources {}
  interface Actions extends AccessActions {}
  interface Requests extends AccessRequests {}
  interface Commands extends AccessCommands {}
  interface LoaderAreas {
    accesses: typeof accessLoaders
  }
}
declare module '#contract/socket' {
  interface Pushes {
    'list-accesses': { listIdentifier: number; data: CreatedAccess }
    'workspace-accesses': { workspaceIdentifier: number; data: CreatedAccess }
  }
}
type AccessResources = typeof accessResources
type AccessActions = typeof accessActions
type AccessRequests = typeof accessRequests
type AccessCommands = typeof accessCommands
