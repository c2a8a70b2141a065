/*
 * Sends webhook commands straight to the server and writes nothing to the store's own data; a
 * deletion resolves to null whatever the server answered.
 */
import { defineCommands } from '../interfaces'

export default defineCommands(({ tavrikFetch }) => ({
  getWebhooksForList: ({ listId }) => tavrikFetch('GET lists/:listAllId/webhooks', { listAllId: listId }),
  createThirdPartyWebhook: params => tavrikFetch('POST webhooks', params),
  getThirdPartyWebhook: address => tavrikFetch('GET webhooks/:webhookId', address),
  deleteThirdPartyWebhook: address => tavrikFetch('DELETE webhooks/:webhookId', address).then(() => null),
}))
