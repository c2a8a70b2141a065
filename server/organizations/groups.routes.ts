import type { AllId } from '#contract/define'
import { TavrikError } from '#shared/errors/errors'
import { findAccesses, toAccess } from '../accesses/records'
import { organizationTarget } from '../rights/rights'
import { defineRoutes } from '../routes'

const named = ({ id, organizationId }: { id: AllId; organizationId: AllId }) => ({
  id: Number(id),
  organizationId: Number(organizationId),
})

export default defineRoutes({
  async 'POST organizations/:organizationId/groups'({ act, database, path, body }) {
    const organizationId = Number(path.organizationId)
    const group = await act('CREATE_GROUP', { organizationId }, body)
    const [access] = findAccesses(database, organizationTarget(organizationId), 'groupId = ?3', group?.id ?? 0)
    // The write came again, and the group has gone meanwhile.
    if (!access) throw new TavrikError('NOT_FOUND')
    return { group, access: toAccess(access) }
  },
  'PUT organizations/:organizationId/groups/:id': ({ act, path, body }) => act('UPDATE_GROUP', named(path), body),
  'DELETE organizations/:organizationId/groups/:id': ({ act, path }) => act('DELETE_GROUP', named(path), {}),
  'PUT organizations/:organizationId/groups/:id/users/:userId': ({ act, path }) =>
    act('ADD_GROUP_USER', named(path), { userId: Number(path.userId) }),
  'DELETE organizations/:organizationId/groups/:id/users/:userId': ({ act, path }) =>
    act('REMOVE_GROUP_USER', named(path), { userId: Number(path.userId) }),
  'PUT organizations/:organizationId/groups/:id/subgroups/:subgroupId': ({ act, path }) =>
    act('ADD_GROUP_SUBGROUP', named(path), { subgroupId: Number(path.subgroupId) }),
  'DELETE organizations/:organizationId/groups/:id/subgroups/:subgroupId': ({ act, path }) =>
    act('REMOVE_GROUP_SUBGROUP', named(path), { subgroupId: Number(path.subgroupId) }),
})
