/** The accounts that an organization manages. */
import { defineCommands } from '../interfaces'

export default defineCommands(({ tavrikFetch, command }) => ({
  getOrganizationUsers: async address => (await tavrikFetch('GET organizations/:organizationId/users', address)).users,
  createOrganizationUser: ({ organizationId, ...person }) =>
    tavrikFetch('POST organizations/:organizationId/users', person, { organizationId }),
  async deleteOrganizationUser(address) {
    await tavrikFetch('DELETE organizations/:organizationId/users/:userId', address)
    return null
  },
  confirmOrganizationInvite: params => tavrikFetch('POST auth/organization-invite', params),
  async confirmOrganizationAcquisition({ organizationId, hash }) {
    await tavrikFetch('PUT organizations/:organizationId/acquisition', { hash }, { organizationId })
    await Promise.all([command('syncCurrentUser', undefined), command('syncOrganizations', undefined)])
    return null
  },
  async resendInvitationEmail({ userId }) {
    await tavrikFetch('POST users/:userAllId/invitation', { userAllId: userId })
    return null
  },
}))
