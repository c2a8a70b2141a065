/** The addresses that Microsoft Teams opens: in the tabs of a channel, while people set those up, and to sign in. */
import { RouterView } from '#client/core'
import { after, defineStates, type StateContext, tavrikIsInsideAnIframe } from '#client/shell'
import { states } from '#contract/define'

const teamsAddresses = states({
  'msteams-unsupported': { url: '/msteams/unsupported' },
  msteams: { url: '/msteams' },
  'msteams.authenticate': { url: '/authenticate?iframesource' },
  'msteams.authenticated': { url: '/authenticated' },
  'msteams.tab': { url: '/tab' },
  'msteams.tab.config': { url: '/config?iframesource' },
  'msteams.tab.list': { url: '/c/:listShortId?iframesource' },
  'msteams.connector-config': { url: '/connector/config?iframesource' },
  'msteams.bot-logout': { url: '/bot/logout?immediateLogout' },
})
/** Those of older releases. Tabs that people have set up go on using them. */
const olderAddresses = states({
  'legacy-msteams-states.tabLoggedOut': { url: '/msteams/tab-logged-out?iframesource' },
  'legacy-msteams-states.tabLandingPage': { url: '/msteams/tab-landing?iframesource' },
  'legacy-msteams-states.tabCollectionsRedirect': { url: '/msteams/tab-redirect/:listShortId?iframesource' },
  'legacy-msteams-states.loginStart': { url: '/msteams/tab-login-start' },
  'legacy-msteams-states.loginEnd': { url: '/msteams/tab-login-end' },
  'legacy-msteams-states.connectorLandingPage': { url: '/msteams/connector-landing?iframesource' },
  'legacy-msteams-states.botLogout': { url: '/msteams/bot-logout?immediateLogout' },
})

const module = 'tavrik.integrations.msteams'
const params = { iframesource: { value: 'msteams', dynamic: true, inherit: false } } as const
const toSignIn = { state: 'login', params: { nextState: 'msteams.authenticated' } } as const

/** The screens inside a state stand in the place of its own. */
const inside = async () => RouterView
/** A guest signs in first, and comes back to where that was asked. */
const forUsers = (redirect: (context: StateContext) => { state: string; params?: object } | null) =>
  after(['authenticatedUser'], (context, { authenticatedUser }) => {
    if (authenticatedUser) return redirect(context)
    context.service('TavrikHistoryService').setLastState(context.state, context.params)
    return { state: 'msteams.authenticate' }
  })
const withParams = (state: string) => (context: StateContext) => ({ state, params: context.params })

export default [
  ...defineStates(teamsAddresses, {
    'msteams-unsupported': { view: () => import('./unsupported-page').then(file => file.UnsupportedPage) },
    msteams: {
      view: inside,
      resolve: {
        supportsMSTeamsIntegration({ service, transition }) {
          const isSupported =
            service('appConfig').get('supportsMSTeamsIntegration') && Boolean(service('globals').services.msteams)
          if (!isSupported) void transition.router.stateService.go('msteams-unsupported', {}, { location: false })
          return isSupported
        },
      },
    },
    'msteams.authenticate': {
      module,
      params,
      resolve: {
        preloadedMSTeamsSDK: after(['supportsMSTeamsIntegration'], ({ service }, { supportsMSTeamsIntegration }) =>
          supportsMSTeamsIntegration ? service('MSTeamsService').loadMSTeamsSDK() : null,
        ),
      },
      view: () => import('./pages').then(file => file.AuthenticatePage),
      redirectTo: () => (tavrikIsInsideAnIframe ? null : toSignIn),
    },
    'msteams.authenticated': {
      module,
      redirectTo: after(['authenticatedUser'], (_, { authenticatedUser }) => (authenticatedUser ? null : toSignIn)),
      view: () => import('./authenticated-page').then(file => file.AuthenticatedPage),
    },
    'msteams.tab': { view: inside },
    'msteams.tab.config': {
      module,
      params,
      redirectTo: forUsers(() => null),
      view: () => import('./pages').then(file => file.TabConfigPage),
    },
    'msteams.tab.list': {
      params,
      redirectTo: forUsers(({ params: { listShortId } }) => ({
        state: 'list',
        params: { listShortId, iframesource: 'msteams', hide: 'workspaceLists' },
      })),
    },
    'msteams.connector-config': {
      module,
      params,
      redirectTo: forUsers(() => null),
      view: () => import('./pages').then(file => file.ConnectorConfigPage),
    },
    'msteams.bot-logout': {
      module,
      resolve: {
        immediateLogout: after(['authenticatedUser'], ({ service, params }) =>
          [true, 'true'].includes(params.immediateLogout)
            ? service('MSTeamsService')
                .logoutBotUser()
                .then(
                  () => true,
                  () => false,
                )
            : false,
        ),
      },
      view: () => import('./pages').then(file => file.BotLogoutPage),
    },
  }),
  { name: 'legacy-msteams-states' },
  ...defineStates(olderAddresses, {
    'legacy-msteams-states.tabLoggedOut': { redirectTo: 'msteams.authenticate' },
    'legacy-msteams-states.tabLandingPage': { redirectTo: 'msteams.tab.config' },
    'legacy-msteams-states.tabCollectionsRedirect': { redirectTo: withParams('msteams.tab.list') },
    'legacy-msteams-states.loginStart': { redirectTo: toSignIn },
    'legacy-msteams-states.loginEnd': { redirectTo: 'msteams.authenticated' },
    'legacy-msteams-states.connectorLandingPage': { redirectTo: 'msteams.connector-config' },
    'legacy-msteams-states.botLogout': { redirectTo: withParams('msteams.bot-logout') },
  }),
]

declare module '#contract/define' {
  interface States extends TeamsAddresses, OlderAddresses {}
}
type TeamsAddresses = typeof teamsAddresses
type OlderAddresses = typeof olderAddresses
