/** What an access gives a role on, to whom, and what it leaves out. */
import type { ValueOf } from './value-of'

/** The `resourceType` of an access. */
export const accessTypes = {
  LIST: 'List',
  WORKSPACE: 'Workspace',
  ORGANIZATION: 'Organization',
  OAUTH_CLIENT: 'OAuthClient',
} as const
export type AccessType = ValueOf<typeof accessTypes>

/** The `provider` of an access that belongs to no user or group, but to everybody with its link. */
export const accessProviders = {
  PUBLIC: 'public',
  /** The link alone does not do: it asks for a password. */
  PASSWORD: 'password',
} as const
export type AccessProvider = ValueOf<typeof accessProviders>

/** Whether the fields named by an access are the hidden or the only visible ones. */
export const elementRestrictionModes = { DENY_LIST: 'denyList', ALLOW_LIST: 'allowList' } as const
export type ElementRestrictionMode = ValueOf<typeof elementRestrictionModes>

/** The `visibility` of a list. */
export const listVisibilityTypes = { LIST_MEMBERS: 0, LIST_AND_WORKSPACE_MEMBERS: 1 } as const

/** The `visibility` of any list or workspace: whether who may see its parent may see it, too. */
export const resourceVisibilityTypes = { ONLY_DIRECT_ACCESSES: 0, INCLUDE_PARENT_ACCESSES: 1 } as const
