import { defineHandlers } from '../interfaces'

export default defineHandlers(() => ({
  CHANGE_API_KEY: {
    save: ({ ask }) => ask('POST users/me/apikey'),
    // The key goes to whoever waits for it, and nowhere else.
    merge: (step, { user }) => step.set('CURRENT_USER', {}, user),
    getErrorMessage: () => ({ translateId: 'STORE.ERROR_MESSAGES.CHANGE_API_KEY_FAILED' }),
  },
  // Not shown before it is true: nobody is to think that a way into their account is closed while it is open.
  DEPRECATE_PROVIDER: {
    save: ({ ask, payload }) => ask('DELETE users/me/providers/:providerUUID', payload),
    getErrorMessage: () => ({ translateId: 'STORE.ERROR_MESSAGES.DEPRECATE_PROVIDER_FAILED' }),
  },
}))
