/** The groups of an organization. A group holds people and other groups, and can be given a role as a person can. */
import type { Access } from '#contract/accesses'
import { based } from '#contract/base'
import { actions, carries, integer, loaders, requests, resources, type } from '#contract/define'
import type { Numbered, Renamed } from '#contract/lists'
import type { User } from '#contract/users'
import { name, optionalText, uuid } from '#contract/values'

export interface Group extends Numbered {
  organizationId: number
  name: string
  description?: string | null
  /** Those who are in it themselves, not through a subgroup. */
  userIds: number[]
  subgroupIds: number[]
  /** Each organization has one that holds all of its members. */
  isAllUsers: boolean
}
/** With its access to the organization. */
export interface CreatedGroup {
  group: Group
  access: Access
}

export const groupResources = resources({ GROUP: { id: integer } })

const ofGroup = {
  resource: 'GROUP',
  identifiers: { id: integer, organizationId: integer },
  result: type<Group>(),
} as const
export const groupActions = actions({
  CREATE_GROUP: {
    resource: 'GROUPS',
    identifiers: { organizationId: integer },
    payload: { uuid, name, description: optionalText },
    result: type<Group>(),
  },
  /** An empty name leaves the name as it is. */
  UPDATE_GROUP: {
    ...ofGroup,
    payload: { name: { type: ['string', 'absent'], max: 10_000 }, description: optionalText, ...based },
    result: type<Group & Renamed>(),
  },
  DELETE_GROUP: { ...ofGroup, payload: {} },
  ADD_GROUP_USER: { ...ofGroup, payload: { userId: integer } },
  REMOVE_GROUP_USER: { ...ofGroup, payload: { userId: integer } },
  ADD_GROUP_SUBGROUP: { ...ofGroup, payload: { subgroupId: integer } },
  REMOVE_GROUP_SUBGROUP: { ...ofGroup, payload: { subgroupId: integer } },
})

const group = { answer: type<Group>() } as const
export const groupRequests = requests({
  'POST organizations/:organizationId/groups': {
    body: groupActions.CREATE_GROUP.payload,
    answer: type<CreatedGroup>(),
  },
  'PUT organizations/:organizationId/groups/:id': carries(groupActions.UPDATE_GROUP),
  'DELETE organizations/:organizationId/groups/:id': group,
  'PUT organizations/:organizationId/groups/:id/users/:userId': group,
  'DELETE organizations/:organizationId/groups/:id/users/:userId': group,
  'PUT organizations/:organizationId/groups/:id/subgroups/:subgroupId': group,
  'DELETE organizations/:organizationId/groups/:id/subgroups/:subgroupId': group,
})

export const groupLoaders = loaders({
  GROUPS: { load: { result: type<readonly Group[]>() } },
  GROUP: {
    load: { result: type<Group>() },
    /** Also those of its subgroups, as far as they are known here. */
    resolveUsers: { result: type<User[]>() },
  },
})

declare module '#contract/define' {
  interface Resources {
    /** As far as they are known here. */
    GROUPS: readonly Group[]
    GROUP: Group
  }
  interface ResourceIdentifiers extends GroupResources {}
  interface Actions extends GroupActions {}
  interface Requests extends GroupRequests {}
  interface LoaderAreas {
    groups: typeof groupLoaders
  }
}
type GroupResources = typeof groupResources
type GroupActions = typeof groupActions
type GroupRequests = typeof groupRequests
