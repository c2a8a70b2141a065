/** `MSTeamsService`: the one place that speaks with Microsoft Teams. Its SDK loads when the first call needs it. */
import { loadScript, type Needs } from '#client/core'
import type { User } from '#contract/users'
import { TavrikError } from '#shared/errors/errors'
import type { PageConfiguration, TeamsContext, TeamsSdk } from './teams-sdk'

export interface LogoutResult {
  logout: true
  noClientLoginDetected?: true
}

export const msTeamsNeeds = ['AuthenticationService', 'TavrikStore', 'TavrikUrlService', 'globals'] as const

const messageOf = (error: unknown) => (error instanceof Error ? error.message : String(error))

export function makeMSTeamsService({
  AuthenticationService,
  TavrikStore,
  TavrikUrlService,
  globals,
}: Needs<(typeof msTeamsNeeds)[number]>) {
  const { getAbsolutePathOfState } = TavrikUrlService
  /** Also one that failed: only another load of the page tries again. */
  let sdk: Promise<TeamsSdk> | undefined

  async function startSdk(): Promise<TeamsSdk> {
    try {
      await loadScript(globals.services.msteams?.scriptUrl ?? '')
      const { microsoftTeams } = globalThis
      if (!microsoftTeams) throw new Error('Microsoft Teams SDK is not loaded.')
      await microsoftTeams.app.initialize()
      return microsoftTeams
    } catch (error) {
      console.error('Initializing msteams sdk failed:', error)
      throw error
    }
  }
  function loadMSTeamsSDK(): Promise<TeamsSdk> {
    sdk ??= startSdk()
    return sdk
  }
  const getContext = async (): Promise<TeamsContext> => (await loadMSTeamsSDK()).app.getContext()

  async function logout(): Promise<LogoutResult> {
    if (AuthenticationService.isGuest()) return { logout: true, noClientLoginDetected: true }
    await AuthenticationService.logout()
    if (TavrikStore.accessToken().get()) throw new Error('Logout failed.')
    return { logout: true }
  }

  return {
    loadMSTeamsSDK,
    getContext,
    getSettings: async (): Promise<PageConfiguration | undefined> => (await loadMSTeamsSDK()).pages.getConfig(),

    /** Signs in through a window of Teams, since no sign-in page opens inside a frame. */
    async authenticateUser(): Promise<User> {
      const { authentication } = await loadMSTeamsSDK()
      const url = getAbsolutePathOfState('login', { nextState: 'msteams.authenticated' })
      // The window signs in on this device, too: nobody is to be told that somebody else has.
      return AuthenticationService.startActiveUserAuth(async () => {
        const result = (await authentication.authenticate({ url })) as { token?: string } | undefined
        if (!result?.token) throw new Error('Authentication failed, token was empty')
        return AuthenticationService.loginWithToken(result.token)
      })
    },
    /** For that window. The token goes to Teams, which hands it to the page that has opened the window. */
    async notifyAuthentication(error?: string, callbackUrl?: string): Promise<void> {
      const { authentication } = await loadMSTeamsSDK()
      if (error) return authentication.notifyFailure(error, callbackUrl)
      const userObjectId = (await getContext()).user?.id
      const token = TavrikStore.accessToken().get()
      if (!token) return authentication.notifyFailure('Invalid tavrik access token.', callbackUrl)
      if (!userObjectId)
        return authentication.notifyFailure('Invalid Azure AD object id of the current user.', callbackUrl)
      authentication.notifySuccess({ token, userObjectId }, callbackUrl)
    },

    /** Answers when somebody saves a page that sets up a tab or a connector. */
    async registerSettingsProvider(provider: () => PageConfiguration | Promise<PageConfiguration>): Promise<void> {
      const { config } = (await loadMSTeamsSDK()).pages
      config.registerOnSaveHandler(async event => {
        try {
          await config.setConfig(await provider())
          event.notifySuccess()
        } catch (error) {
          console.error('Failed to save msteams config:', error)
          event.notifyFailure(messageOf(error))
        }
      })
    },
    updateReadyState: async (isReady: boolean): Promise<void> =>
      (await loadMSTeamsSDK()).pages.config.setValidityState(isReady),
    getListTabContentUrl: ({ listShortId }: { listShortId: string }): string =>
      getAbsolutePathOfState('msteams.tab.list', { listShortId, iframesource: 'msteams' }),

    async logoutBotUser(): Promise<LogoutResult> {
      try {
        const { authentication } = await loadMSTeamsSDK()
        const result = await logout()
        authentication.notifySuccess(result)
        return result
      } catch (error) {
        const usual = 'Logout did not work as expected. Please try again.'
        const message = error instanceof TavrikError ? (error.description ?? usual) : messageOf(error) || usual
        void loadMSTeamsSDK()
          .then(({ authentication }) => authentication.notifyFailure(message))
          .catch(() => {})
        throw new Error(message, { cause: error })
      }
    },
  }
}

export interface MSTeamsService extends ReturnType<typeof makeMSTeamsService> {}
declare module '#client/core' {
  interface Services {
    MSTeamsService: MSTeamsService
  }
}
