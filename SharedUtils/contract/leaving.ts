/** Before somebody deletes the account: what is kept of them, and what others would lose with them. */
import type { Account } from '#contract/accounts'
import { integer, requests, type } from '#contract/define'
import type { Person } from '#contract/people'

export interface OwnedPlace {
  /** The server itself is number 0. */
  resourceType: 'List' | 'Workspace' | 'Organization' | 'Server'
  resourceId: number
}

/** Others work there, and nobody else could look after it. */
export interface UnsettledPlace extends OwnedPlace {
  name: string
  /** Who could take it over. Those who may do most there come first. */
  successors: Person[]
  /** The same person's lists and workspaces within it, which its members reach through it. */
  contents: OwnedPlace[]
}

/** Rows of each table, as they are stored, but without secrets and without what others wrote. */
export interface PersonalData {
  account: Account
  records: Record<string, object[]>
}

export const leavingRequests = requests({
  /** While there is one, the account can't be deleted by its own person. */
  'GET users/me/unsettled-places': { answer: type<UnsettledPlace[]>() },
  /** Makes somebody else an administrator of the server, for whoever is one. */
  'PUT admin/successor': { body: { userId: integer }, answer: type<void>() },
  'GET users/me/personal-data': { answer: type<PersonalData>() },
})

declare module '#contract/define' {
  interface Requests extends LeavingRequests {}
}
type LeavingRequests = typeof leavingRequests
