import { addAccess } from '../../accesses/accesses'
import { defineAction } from '../../action'
import { organizationTarget, requireRight } from '../../rights/rights'
import { groups, readGroup } from '../records'

export default defineAction(
  'CREATE_GROUP',
  ({ database, caller, now, identifiers: { organizationId }, payload: { uuid, name, description } }) => {
    const place = organizationTarget(organizationId)
    requireRight({ database, caller }, place, 'createOrganizationGroups')
    const { id } = groups.add(database, {
      uuid,
      organizationId,
      name: name.trim(),
      description,
      isAllUsers: false,
      created_at: now,
      updated_at: now,
    })
    const group = readGroup(database, id)
    // The least of all roles: being in a group lifts nobody before somebody decides so.
    const access = addAccess({ database, now }, place, { groupId: id, roleId: 'readOnlyOrganizationUser' })
    return {
      result: group,
      changes: [
        { resource: 'GROUP', after: group },
        { resource: 'ACCESS', after: access },
      ],
    }
  },
)
