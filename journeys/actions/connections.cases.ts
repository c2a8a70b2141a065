/*
 * Builds two cases about the user's own account, changing the API key and removing a linked
 * provider, both of which need the server's answer.
 */
import { createUUID } from '#shared/utils/random'
import { defineCases, owner, signedIn } from './cases'

const asked = { offline: 'refused', canBeUndone: false } as const

export default defineCases({
  CHANGE_API_KEY: {
    ...asked,
    allowed: signedIn,
    isRepeated: true,
    prepare: () => ({
      identifiers: {},
      payload: undefined,
      // Only whether there is a time, as the time itself would differ from run to run.
      look: device => Boolean(device.get('CURRENT_USER', {})?.apiKeyCreated_at),
    }),
  },
  DEPRECATE_PROVIDER: {
    ...asked,
    allowed: owner,
    // Here `owner` is the person in the world and hides the imported list of roles.
    prepare({ runtime, owner }) {
      const providerUUID = createUUID()
      const link = runtime.database.prepare(
        "INSERT INTO providers (uuid, userId, provider, providerId) VALUES (?, ?, ?, 'mara')",
      )
      link.run(providerUUID, owner.user.id, 'google')
      // A second provider stays behind, so `look` shows that only the named one went.
      link.run(createUUID(), owner.user.id, 'apple')
      return { identifiers: {}, payload: { providerUUID }, look: device => device.get('CURRENT_USER', {})?.providers }
    },
  },
})
