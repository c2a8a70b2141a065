/** Where a visitor lands. */
import { tavrikIsOnMobilePhone, text, timeout } from '#client/core'
import { errorStates, homeStates } from '#contract/states'
import { entryBeside } from './entry-beside'
import { BrowserNotSupportedPage, ErrorPage } from './error-page'
import { resolvePartials } from './resolve-partials'
import { startScreenState } from './start-screen'
import { after, defineStates, type StateContext } from './states'

const { forbidIfGuest } = resolvePartials
const wayIn = ({ service }: StateContext) =>
  service('appConfig').get('supportsInvitingNewUsers') === false ? 'login' : 'register'
const homeTitle = () => text('NAVIGATION.HOME')

/**
 * In milliseconds. From the device the places come sooner, and home is drawn once, with them; else it opens and says
 * that they are coming.
 */
const patience = 150
const waitForPlaces = ({ service }: StateContext) =>
  timeout(service('SelectedOrganizationService').getWorkspacesWithLists(), patience).catch(() => {})

export default defineStates(
  { ...homeStates, ...errorStates },
  {
    start: {
      isEntrance: true,
      redirectTo: after(['isAuthenticated', 'authenticatedUser'], (context, { isAuthenticated, authenticatedUser }) => {
        if (!isAuthenticated) return wayIn(context)
        const { service } = context
        const chosen =
          authenticatedUser &&
          (service('AuthenticationService').getUserSettings().startScreen ??
            service('appConfig').getInContext('startScreen'))
        const target = startScreenState(chosen)
        return target && service('TavrikUrlService').hasState(target.state) ? target : 'index'
      }),
    },
    index: {
      isHome: true,
      element: tavrikIsOnMobilePhone ? 'tavrik-mobile-home-screen' : 'tavrik-home-screen',
      otherElement: after(['authenticatedUser'], async ({ service }) => {
        if (tavrikIsOnMobilePhone || (await service('HomeScreenService').shouldUseClassicHomeScreen())) return undefined
        await service('tavrikLazyLoad').load('tavrik.userWidgets')
        return 'tavrik-user-dashboard' as const
      }),
      params: { scrollDownToWorkspaceById: { value: null, inherit: false, dynamic: true } },
      redirectTo: after(['isAuthenticated'], (context, { isAuthenticated }) =>
        isAuthenticated || tavrikIsOnMobilePhone ? null : wayIn(context),
      ),
      resolve: { placesOrPatienceEnded: waitForPlaces },
      leadsTo: ['list'],
      title: homeTitle,
      onEnter: ({ service }) => void service('NavigationBarParameterService').setParams({ title: homeTitle }),
    },
    'index.entry': tavrikIsOnMobilePhone
      ? { redirectTo: ({ params }) => ({ state: 'list.entry', params }) }
      : entryBeside,
    userDashboard: { element: 'tavrik-user-dashboard', resolve: forbidIfGuest, title: homeTitle },
    forms: { element: 'tavrik-forms-home-screen', resolve: forbidIfGuest, title: () => text('FORMS_HOME.TITLE') },
    globalAddEntry: { element: 'tavrik-global-add-entry', resolve: forbidIfGuest },

    error: {
      isLastResort: true,
      params: {
        error: { value: null, inherit: false },
        tryAgain: { value: null, inherit: false },
        address: { value: null, inherit: false },
      },
      resolve: { failure: ({ params }) => params },
      view: async () => ErrorPage,
    },
    browserNotSupported: { isLastResort: true, view: async () => BrowserNotSupportedPage },
  },
)
