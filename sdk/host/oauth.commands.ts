import { defineCommands } from '../interfaces'

export default defineCommands(({ tavrikFetch }) => ({
  getOAuthClientsForSelf: () => tavrikFetch('GET oauth/clients'),
  registerOAuthClient: ({ name, url, ...rest }) =>
    tavrikFetch('POST oauth/clients', { clientName: name, clientUrl: url, ...rest }),
  updateOAuthClient: ({ clientId, name, url, ...rest }) =>
    tavrikFetch('PUT oauth/clients/:clientId', { clientName: name, clientUrl: url, ...rest }, { clientId }),
  resetOAuthClientSecret: address => tavrikFetch('POST oauth/clients/:clientId/secret', address),
  deleteOAuthClient: address => tavrikFetch('DELETE oauth/clients/:clientId', address).then(() => null),
  getOAuthClientsWithAccessToSelf: () => tavrikFetch('GET oauth/grants'),
  disconnectOAuthClientAccess: address => tavrikFetch('DELETE oauth/grants/:clientId', address).then(() => null),
  getOAuthAuthorizationRequestData: address => tavrikFetch('GET oauth/requests/:requestKey', address),
  authorizeOAuthRequest: address => tavrikFetch('POST oauth/requests/:requestKey/authorization', address),
}))
