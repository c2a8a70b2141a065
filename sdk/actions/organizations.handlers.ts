/** What administrators change of an organization, its groups and its people. Nearly all of it waits for the server. */
import { omit } from 'es-toolkit'
import type { Access } from '#contract/accesses'
import type { Group } from '#contract/groups'
import type { Organization } from '#contract/organizations'
import type { User } from '#contract/users'
import { mergeChange } from '#shared/utils/merge'
import { type DataStep, defineHandlers } from '../interfaces'
import { findAccesses, setAccesses, takeAccess, takeGroup, takeUsers } from '../storage/people'
import { withWordsSeen } from './names'

/** The access that came with a new group. */
const accessOf = new WeakMap<Group, Access>()

/**
 * Shared by the actions whose answer is one group. Handlers spread it in first, so a merge of
 * their own written after it would win.
 */
const onGroup = { merge: (step: DataStep, group: Group) => takeGroup(step, group) }
/**
 * The answer is a single user, while takeUsers takes a list.
 */
const onUser = { merge: (step: DataStep, user: User) => takeUsers(step, [user]) }

/** Pages follow all organizations together. */
function changeOrganization(step: DataStep, id: number, values: Partial<Organization>): void {
  // Values go over the held organization key by key, so what they lack stays. An id that is not in
  // the list adds nothing.
  const held = step.get('ORGANIZATIONS_CONTAINER', {})
  // Without the container nothing is written: partial values cannot stand in for the whole list.
  if (held)
    step.set(
      'ORGANIZATIONS_CONTAINER',
      {},
      { ...held, organizations: held.organizations.map(each => (each.id === id ? { ...each, ...values } : each)) },
    )
}
const onOrganization = {
  merge: (step: DataStep, organization: Organization) => changeOrganization(step, organization.id, organization),
}

/**
 * What save resolves to is handed to merge, which lays it into the confirmed data. Only the two
 * updates with an optimistic step show something before that.
 */
export default defineHandlers(() => ({
  CREATE_GROUP: {
    async save({ ask, identifiers, payload }) {
      const { group, access } = await ask('POST organizations/:organizationId/groups', payload, identifiers)
      // Only the group is passed on to merge, so the access is kept aside under that very object.
      // A copy of the group would not find it.
      accessOf.set(group, access)
      return group
    },
    // Looking the access up does not remove it, so merging the same group again still works.
    merge: (step, group, { identifiers }) =>
      takeAccess(step, identifiers, { access: accessOf.get(group) as Access, groups: [group] }),
  },
  UPDATE_GROUP: {
    ...onGroup,
    narrow: (data, { identifiers: { id }, payload }) => withWordsSeen(data.get('GROUP', { id }), payload),
    isOptimisticUpdatePossible: (data, { identifiers: { id } }) => Boolean(data.get('GROUP', { id })),
    optimistic(step, { identifiers: { id }, payload: { name, description } }) {
      const group = step.get('GROUP', { id })
      // A name that is missing or blank keeps the held one, and " Staff " becomes "Staff". A
      // description is skipped only when undefined, so an empty one does clear the text.
      if (group)
        step.set(
          'GROUP',
          { id },
          { ...group, name: name?.trim() || group.name, ...(description !== undefined && { description }) },
        )
    },
    save: ({ ask, identifiers, payload }) => ask('PUT organizations/:organizationId/groups/:id', payload, identifiers),
  },
  DELETE_GROUP: {
    save: ({ ask, identifiers }) => ask('DELETE organizations/:organizationId/groups/:id', identifiers),
    merge(step, group, { identifiers: { id, organizationId } }) {
      takeGroup(step, group)
      // Accesses that are not held stay unheld. If the deleted group had the last one, the empty
      // list is still written, since an empty array is truthy.
      const left = findAccesses(step, { organizationId })?.filter(({ groupId }) => groupId !== id)
      if (left) setAccesses(step, { organizationId }, left)
    },
  },
  ADD_GROUP_USER: {
    ...onGroup,
    // The route needs the user from the payload as well, so it joins the identifiers and no body
    // is given.
    save: ({ ask, identifiers, payload: { userId } }) =>
      ask('PUT organizations/:organizationId/groups/:id/users/:userId', { ...identifiers, userId }),
  },
  REMOVE_GROUP_USER: {
    ...onGroup,
    save: ({ ask, identifiers, payload: { userId } }) =>
      ask('DELETE organizations/:organizationId/groups/:id/users/:userId', { ...identifiers, userId }),
  },
  ADD_GROUP_SUBGROUP: {
    ...onGroup,
    // Here id is the group that takes the other one in, and subgroupId the one put into it.
    save: ({ ask, identifiers, payload: { subgroupId } }) =>
      ask('PUT organizations/:organizationId/groups/:id/subgroups/:subgroupId', { ...identifiers, subgroupId }),
  },
  REMOVE_GROUP_SUBGROUP: {
    ...onGroup,
    save: ({ ask, identifiers, payload: { subgroupId } }) =>
      ask('DELETE organizations/:organizationId/groups/:id/subgroups/:subgroupId', { ...identifiers, subgroupId }),
  },

  UPDATE_ORGANIZATION: {
    ...onOrganization,
    narrow: (data, { identifiers, payload }) => withWordsSeen(data.get('ORGANIZATION', identifiers), payload),
    isOptimisticUpdatePossible: (data, { identifiers }) => Boolean(data.get('ORGANIZATION', identifiers)),
    optimistic(step, { identifiers, payload }) {
      // The name is taken out to be trimmed. Missing or empty, it is left out altogether, since an
      // undefined name would overwrite the held one in changeOrganization.
      const { name, ...values } = mergeChange(step.get('ORGANIZATION', identifiers), payload)
      changeOrganization(step, identifiers.id, { ...values, ...(name && { name: name.trim() }) })
    },
    // The identifiers call the organization id, the route organizationId, so the path values go
    // separately from the body.
    save: ({ ask, identifiers, payload }) =>
      ask('PUT organizations/:organizationId', payload, { organizationId: identifiers.id }),
  },
  UPLOAD_ORGANIZATION_IMAGE: {
    ...onOrganization,
    save: ({ ask, identifiers, payload, uuid }) =>
      ask(
        'POST organizations/:organizationId/image',
        { uuid, file: payload.file as File },
        { organizationId: identifiers.id },
      ),
  },
  UPLOAD_ORGANIZATION_COVER_IMAGE: {
    ...onOrganization,
    save: ({ ask, identifiers, payload, uuid }) =>
      ask(
        'POST organizations/:organizationId/cover-image',
        { uuid, file: payload.file as File },
        { organizationId: identifiers.id },
      ),
  },
  DELETE_ORGANIZATION_IMAGE: {
    ...onOrganization,
    // Without an optimistic step the image stays on screen until the answered organization is
    // merged.
    save: ({ ask, identifiers }) =>
      ask('DELETE organizations/:organizationId/image', { organizationId: identifiers.id }),
  },
  DELETE_ORGANIZATION_COVER_IMAGE: {
    ...onOrganization,
    save: ({ ask, identifiers }) =>
      ask('DELETE organizations/:organizationId/cover-image', { organizationId: identifiers.id }),
  },

  INVITE_USER: {
    ...onUser,
    save: ({ ask, identifiers, payload }) =>
      ask('POST users/:userAllId/invite', payload, { userAllId: identifiers.id }),
  },
  UPDATE_USER_IN_ORGANIZATION: {
    ...onUser,
    // The organization arrives in the payload but belongs in the path, so it is taken out of the
    // body.
    save: ({ ask, identifiers, payload }) =>
      ask('PUT organizations/:organizationId/users/:userId', omit(payload, ['organizationId']), {
        organizationId: payload.organizationId,
        userId: identifiers.id,
      }),
  },
}))
