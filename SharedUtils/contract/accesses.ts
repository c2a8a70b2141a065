/** Who may do what in a list or workspace, and what of a list somebody does not see. */
import { isEmailAddress, type PublicUser } from '#contract/accounts'
import { actions, integer, requests, resources, string, type } from '#contract/define'
import type { FilterTree } from '#contract/entries'
import type { Stored } from '#contract/lists'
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

/** Gives one person, or everybody who comes by the provider, a role. */
export interface Access extends Stored {
  resourceType: AccessType
  resourceId: number
  listId?: number
  workspaceId?: number
  userId?: number | null
  groupId?: number | null
  provider?: AccessProvider | null
  providerData?: { name: string; expires_at: string | null } | null
  roleId: string
  elementRestrictions?: ElementRestrictions | null
  entryRestrictions?: EntryRestrictions | null
}
/** What people know of their own accesses. */
export type OwnAccess = Pick<Access, 'resourceType' | 'resourceId' | 'userId' | 'roleId' | 'updated_at'>

export interface Accesses {
  accesses: Access[]
  users: PublicUser[]
  groups: object[]
}
export interface CreatedAccess extends Omit<Accesses, 'accesses'> {
  access: Access
}
export interface ChangedAccess {
  access: Access
}

const newAccess = {
  uuid: string,
  /** Without one the person administers the list or workspace. */
  roleId: { type: ['string', 'absent'] },
  userUUID: { type: ['string', 'null'], default: null },
  groupUUID: { type: ['string', 'null'], default: null },
} as const
const restrictions = {
  elementRestrictions: { type: ['object', 'null', 'absent'] },
  entryRestrictions: {
    type: ['object', 'null', 'absent'],
    customCheck: (given: Partial<EntryRestrictions> | null | undefined) => !given || isFilterTree(given.filter),
  },
} as const
const changedRole = { roleId: { type: ['string', 'absent'] } } as const

const ofList = { resource: 'ACCESSES_PER_LIST', identifiers: { listId: integer } } as const
const ofWorkspace = { resource: 'ACCESSES_PER_WORKSPACE', identifiers: { workspaceId: integer } } as const

export const accessActions = actions({
  CREATE_LIST_ACCESS: { ...ofList, payload: { ...newAccess, ...restrictions }, result: type<CreatedAccess>() },
  UPDATE_LIST_ACCESS: { ...ofList, payload: { uuid: string, ...changedRole, ...restrictions }, result: type<ChangedAccess>() },
  DELETE_LIST_ACCESS: { ...ofList, payload: { uuid: string }, result: type<ChangedAccess>() },
  CREATE_WORKSPACE_ACCESS: { ...ofWorkspace, payload: newAccess, result: type<CreatedAccess>() },
  UPDATE_WORKSPACE_ACCESS: { ...ofWorkspace, payload: { uuid: string, ...changedRole }, result: type<ChangedAccess>() },
  DELETE_WORKSPACE_ACCESS: { ...ofWorkspace, payload: { uuid: string }, result: type<ChangedAccess>() },
})

const invited = { name: string, email: { type: 'string', customCheck: isEmailAddress } } as const

export const accessRequests = requests({
  'GET users/me/sync-accesses': { answer: type<OwnAccess[]>() },
  /** Answers with the person, who has no access yet: somebody new gets a mail with the way in. */
  'POST lists/:listAllId/invites': { body: invited, answer: type<PublicUser>() },
  'POST workspaces/:workspaceAllId/invites': { body: invited, answer: type<PublicUser>() },

  'GET lists/:listAllId/accesses': { answer: type<Accesses>() },
  'POST lists/:listAllId/accesses': { body: accessActions.CREATE_LIST_ACCESS.payload, answer: type<CreatedAccess>() },
  'PUT lists/:listAllId/accesses/:accessAllId': { body: { ...changedRole, ...restrictions }, answer: type<ChangedAccess>() },
  'DELETE lists/:listAllId/accesses/:accessAllId': { answer: type<ChangedAccess>() },
  'GET workspaces/:workspaceAllId/accesses': { answer: type<Accesses>() },
  'POST workspaces/:workspaceAllId/accesses': { body: accessActions.CREATE_WORKSPACE_ACCESS.payload, answer: type<CreatedAccess>() },
  'PUT workspaces/:workspaceAllId/accesses/:accessAllId': { body: changedRole, answer: type<ChangedAccess>() },
  'DELETE workspaces/:workspaceAllId/accesses/:accessAllId': { answer: type<ChangedAccess>() },
})

export const accessResources = resources({
  ACCESS: { resourceType: string, resourceId: integer },
  ACCESSES_PER_LIST: { listId: integer },
  ACCESSES_PER_WORKSPACE: { workspaceId: integer },
})

declare module '#contract/define' {
  interface Resources {
    /** The person's own, one for each list and workspace where there is one. */
    ACCESSES: readonly OwnAccess[]
    ACCESS: OwnAccess
    ACCESSES_PER_LIST: readonly Access[]
    ACCESSES_PER_WORKSPACE: readonly Access[]
  }
  interface ResourceIdentifiers extends AccessResources {}
  interface Actions extends AccessActions {}
  interface Requests extends AccessRequests {}
}
type AccessResources = typeof accessResources
type AccessActions = typeof accessActions
type AccessRequests = typeof accessRequests
