/** Other people: what is known of them here, how they are found, and who has a part where. */
import { type PublicUser, profileFields } from '#contract/accounts'
import { actions, integer, loaders, requests, type } from '#contract/define'
import type { User } from '#contract/users'
import { name } from '#contract/values'
import { isEmailAddress } from '#shared/text/email-address'

/** What everybody may know of somebody. */
export interface Person extends PublicUser {
  /** Null until an invited or imported person has come. */
  registered_at: string | null
  /** 0: imported. Such a person can be invited or replaced. */
  emailCount: number
  /** The organization that manages the account. */
  organizationId: number
  updated_at: string
}

declare module '#contract/socket' {
  interface Prompts {
    /** Somebody got another name or picture. */
    people: object
  }
}
declare module '#contract/users' {
  interface User {
    emailCount?: number
    organizationId?: number
  }
}

export interface UserFilter {
  mode: 'denyList' | 'allowList'
  userIds?: readonly number[]
  groupIds?: readonly number[]
}

export const invitedPerson = { name, email: { type: 'string', customCheck: isEmailAddress } } as const
/** In one file, and by one person a day. */
export const maxImportedPeople = 1000
/** A file names people as it likes. */
export const importedPerson = { ...invitedPerson, name: { type: ['string', 'absent'] } } as const
const { fullname, username, initials } = profileFields
export const memberProfile = { fullname, username, initials } as const

const ofUser = { resource: 'USER', result: type<Person>() } as const
export const peopleActions = actions({
  /** For somebody who was imported, and has no address yet. */
  INVITE_USER: { ...ofUser, payload: invitedPerson },
  UPDATE_USER_IN_ORGANIZATION: { ...ofUser, payload: { organizationId: integer, ...memberProfile } },
})

const search = { query: { type: ['string', 'absent'] }, includeSelf: { type: ['boolean', 'absent'] } } as const
const page = { limit: integer, skip: { ...integer, default: 0 } } as const
export type MatchingAccesses = { workspaceIds: number[]; listIds: number[] }

export const peopleRequests = requests({
  /** Those with whom one works, by a part of a name; everybody else by the whole user name or address. */
  'GET users': { query: search, answer: type<{ users: Person[] }>() },
  'GET users/:userAllId/public': { answer: type<Person>() },
  'POST users/:userAllId/invite': { body: invitedPerson, answer: type<Person>() },
  'GET users/me/views/user-assignments/suggested-users': { query: page, answer: type<Person[]>() },
  /** Those who got another name or picture since, as `GET users/me/resources-updated-at` counts them. */
  'GET users/me/renamed-people': { query: { since: integer }, answer: type<Person[]>() },
  /** What both can reach. */
  'GET users/me/matching-accesses/:userAllId': { answer: type<MatchingAccesses>() },
})

const all = { result: type<readonly User[]>() } as const
export const peopleLoaders = loaders({
  USER: { load: { result: type<User>() } },
  USERS: {
    load: all,
    count: { result: type<number>() },
    filter: {
      ...all,
      params: { userFilter: { type: 'object' }, sourceFilter: { type: ['object', 'null', 'absent'] } },
    },
    search: { ...all, params: search },
    loadSuggestionsForAssignmentsView: { ...all, params: page },
    loadAllCollaborators: all,
  },
  CURRENT_USER: {
    loadMatchingAccesses: { params: { userId: integer }, result: type<MatchingAccesses>() },
  },
})

declare module '#contract/define' {
  interface Actions extends PeopleActions {}
  interface Requests extends PeopleRequests {}
  interface LoaderAreas {
    people: typeof peopleLoaders
  }
}
type PeopleActions = typeof peopleActions
type PeopleRequests = typeof peopleRequests
