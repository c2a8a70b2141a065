import { defineCommands } from '../interfaces'

export default defineCommands(({ tavrikFetch, inMemoryDb, command }) => ({
  updateNewsletterStatusForMe: params => tavrikFetch('PUT users/me/newsletterStatus', params),
  registerDevice: params => tavrikFetch('POST users/me/devices', params).then(() => null),
  // A person who stayed here without their token would have their changes sent as a guest's.
  clearAccessToken: async () =>
    inMemoryDb.getData().get('ACCESS_TOKEN', {}) ? command('internalLogout', undefined) : null,
}))
