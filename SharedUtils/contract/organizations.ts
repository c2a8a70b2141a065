/**
 * Organizations, their members, and what their administrators see and decide. Everybody begins with one of their own.
 */
import type { Access } from '#contract/accesses'
import type { EmailAddress } from '#contract/accounts'
import { based } from '#contract/base'
import { actions, commands, integer, loaders, requests, resources, type } from '#contract/define'
import { fileRequests } from '#contract/files'
import type { Group } from '#contract/groups'
import type { List, Numbered, Pictured, Workspace } from '#contract/lists'
import { invitedPerson, memberProfile, type Person } from '#contract/people'
import { anyJson, isName, optionalText, optionalUuid, uuid } from '#contract/values'
import type { AccessType } from '#shared/constants/data-model/access'

export interface OrganizationSettings {
  hideAppSelector?: boolean
  hideActivityTimestamps?: boolean
  hideActivitiesInMode?: Record<string, boolean>
  /** Only members can be given access to its lists and workspaces. */
  preventExternalUserAccesses?: boolean
  /** By app type; what is not named can be installed. */
  installableApps?: Record<string, boolean>
  ipAddressRestrictions?: { addresses: string[] }[]
}

const flag = { type: ['boolean', 'absent'] } as const
/** What those may do whose accounts the organization manages. */
export const organizationPermissions = {
  canUsersDeleteThemselves: flag,
  canUsersChangeTheirEmails: flag,
  canUsersChangeTheirNames: flag,
  canUsersChangeTheirUsernames: flag,
  canUsersLoginWithPassword: flag,
  canUsersLoginWithGoogle: flag,
  canUsersLoginWithApple: flag,
  canUsersLoginWithMicrosoft: flag,
  canUsersLoginWithFacebook: flag,
  canUsersLoginWithTrello: flag,
  allowManualProvisioning: flag,
} as const
export type OrganizationPermissions = Record<keyof typeof organizationPermissions, boolean>

export interface Organization extends Numbered, OrganizationPermissions, Pictured {
  name: string
  description?: string | null
  /** It counts as one of several people, also while it has one member only. */
  showAsOrganization: boolean
  settings: OrganizationSettings
  /** The reader's role there. Guests have neither this nor `volumeDetails`. */
  roleId?: string
  volumeDetails?: { userIds: number[] }
}
export interface OrganizationsContainer {
  organizations: readonly Organization[]
  primaryOrganizationId: number
  /** One of them can't be used from this network address, and is left out. */
  isRestrictedHere?: boolean
}

/**
 * A person as administrators see them. Addresses are told where the organization manages the account, or nobody has
 * come yet.
 */
export interface Member extends Person {
  emails: Pick<EmailAddress, 'email' | 'isPrimary' | 'isVerified'>[]
  appInstances?: { appType: string }[]
  /** Their own role in the organization. */
  roleId?: string
  /** The directory or identity provider of the organization has made the account. */
  provisioned?: boolean
  /** The directory has shut it. */
  isDeactivated?: boolean
  /** When they last used it, where the organization manages it. */
  last_seen?: string
  /** They work in some of its lists or workspaces without being a member. */
  isGuest: boolean
}
export type ResourceAccess = Access & { accessType: AccessType }
export interface OrganizationResources {
  users: Member[]
  externalUsers: Member[]
  groups: (Group & { roleId?: string })[]
  accesses: ResourceAccess[]
  workspaces: Workspace[]
  lists: List[]
}
/** The rows of an import, by what became of them. */
export type ImportedUsers = Record<'created' | 'alreadyInOrganization' | 'existingOutside', { email: string }[]>

export const organizationResources = resources({ ORGANIZATION: { id: integer } })

const ofOrganization = { resource: 'ORGANIZATION', result: type<Organization>() } as const
const upload = { ...ofOrganization, payload: { file: { type: 'object' } } } as const
export const organizationActions = actions({
  UPDATE_ORGANIZATION: {
    ...ofOrganization,
    payload: {
      name: { type: ['string', 'absent'], customCheck: isName },
      description: optionalText,
      iconClassNames: optionalText,
      iconColor: optionalText,
      iconBackgroundColor: optionalText,
      ...based,
    },
  },
  UPLOAD_ORGANIZATION_IMAGE: upload,
  UPLOAD_ORGANIZATION_COVER_IMAGE: upload,
  DELETE_ORGANIZATION_IMAGE: { ...ofOrganization, payload: {} },
  DELETE_ORGANIZATION_COVER_IMAGE: { ...ofOrganization, payload: {} },
})

const secret = { type: 'string', isSecret: true } as const
const anyRole = { roleId: { type: ['string', 'absent'] } } as const
const organization = { answer: type<Organization>() } as const
const done = { answer: type<void>() } as const
const newAccount = { ...invitedPerson, uuid: optionalUuid } as const
const confirmation = { hash: secret, password: secret, userShortId: { type: ['string', 'absent'] } } as const

export const organizationRequests = requests({
  'GET users/me/organizations': { answer: type<OrganizationsContainer>() },
  'GET organizations/:organizationId/details': organization,
  'GET organizations/:organizationId/resources': { answer: type<OrganizationResources>() },
  'PUT organizations/:organizationId': { ...organization, body: organizationActions.UPDATE_ORGANIZATION.payload },
  /** Each key that is named is replaced as a whole. */
  'PUT organizations/:organizationId/settings': { ...organization, body: { settings: anyJson } },
  'PUT organizations/:organizationId/permissions': { ...organization, body: organizationPermissions },
  'POST organizations/:organizationId/image': {
    ...organization,
    isUpload: true,
    body: fileRequests['POST files'].body,
  },
  'POST organizations/:organizationId/cover-image': {
    ...organization,
    isUpload: true,
    body: fileRequests['POST files'].body,
  },
  'DELETE organizations/:organizationId/image': organization,
  'DELETE organizations/:organizationId/cover-image': organization,

  /** Members keep their accounts to themselves. */
  'POST organizations/:organizationId/members': {
    body: { userUUID: uuid, ...anyRole },
    answer: type<{ user: Person }>(),
  },
  'POST organizations/:organizationId/members/invites': {
    body: { ...invitedPerson, ...anyRole },
    answer: type<{ user: Person }>(),
  },
  'DELETE organizations/:organizationId/members/:userId': done,
  /** Takes away the accesses to its lists and workspaces, or to those of one app. */
  'DELETE organizations/:organizationId/members/:userId/accesses': {
    ...done,
    query: { appType: { type: ['string', 'absent'] } },
  },

  /** Accounts that the organization manages. */
  'GET organizations/:organizationId/users': { answer: type<{ users: Member[] }>() },
  /** The answer to one `uuid` is always the same account. */
  'POST organizations/:organizationId/users': { body: newAccount, answer: type<Person>() },
  'POST organizations/:organizationId/users/import': {
    body: { users: { type: 'array', items: anyJson, max: 1000 } },
    answer: type<ImportedUsers>(),
  },
  'PUT organizations/:organizationId/users/:userId': { body: memberProfile, answer: type<Person>() },
  'DELETE organizations/:organizationId/users/:userId': done,
  'PUT organizations/:organizationId/users/:userId/apps/:appType': done,
  'DELETE organizations/:organizationId/users/:userId/apps/:appType': done,
  'POST auth/organization-invite': { isOpenToGuests: true, body: confirmation, answer: type<{ email: string }>() },
  /** Asks somebody by mail to let the organization manage their account. */
  'POST organizations/:organizationId/acquisition': { ...done, body: { userUUID: uuid } },
  'PUT organizations/:organizationId/acquisition': { ...done, body: { hash: secret } },
})

export const organizationLoaders = loaders({
  ORGANIZATIONS_CONTAINER: { load: { result: type<OrganizationsContainer>() } },
  ORGANIZATION: {
    loadResources: { result: type<OrganizationResources>() },
    loadDetails: { result: type<Organization>() },
  },
})

const organizationId = integer
export const organizationCommands = commands({
  syncOrganizations: { result: type<OrganizationsContainer>() },
  getOrganizationUsers: { params: { organizationId }, result: type<Member[]>() },
  createOrganizationUser: { params: { organizationId, ...newAccount }, result: type<Person>() },
  deleteOrganizationUser: { params: { organizationId, userId: integer }, result: type<null>() },
  confirmOrganizationInvite: { params: confirmation, result: type<{ email: string }>() },
  confirmOrganizationAcquisition: { params: { organizationId, hash: secret }, result: type<null>() },
  resendInvitationEmail: { params: { userId: integer }, result: type<null>() },
})

declare module '#contract/define' {
  interface Resources {
    /** Those that the person belongs to or works in. */
    ORGANIZATIONS_CONTAINER: OrganizationsContainer
    ORGANIZATION: Organization
  }
  interface ResourceIdentifiers extends OrganizationResourceIdentifiers {}
  interface Actions extends OrganizationActions {}
  interface Requests extends OrganizationRequests {}
  interface Commands extends OrganizationCommands {}
  interface LoaderAreas {
    organizations: typeof organizationLoaders
  }
}
type OrganizationResourceIdentifiers = typeof organizationResources
type OrganizationActions = typeof organizationActions
type OrganizationRequests = typeof organizationRequests
type OrganizationCommands = typeof organizationCommands
