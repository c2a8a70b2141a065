import { text } from '#client/core'
import { defineStates, resolvePartials } from '#client/shell'
import { oauthStates } from '#contract/states'

export default defineStates(oauthStates, {
  oauthAuthorization: {
    title: () => text('OAUTH.AUTHORIZE.TITLE'),
    module: 'tavrik.user.settings',
    resolve: { ...resolvePartials.forbidIfGuest, requestKey: ({ params }) => params.requestKey },
    view: () => import('./consent-page').then(file => file.ConsentPage),
  },
  oauthClients: {
    title: () => text('OAUTH.CLIENT_OVERVIEW.DIALOG_TITLE'),
    module: 'tavrik.user.settings',
    resolve: resolvePartials.forbidIfGuest,
    view: () => import('./clients-page').then(file => file.ClientsPage),
  },
})
