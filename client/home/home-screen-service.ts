/**
 * `HomeScreenService`: which of the two home screens a person sees. The choice lies in their settings; without a
 * dashboard there is none to make. Whoever has not opened any list yet begins with the folders: their dashboard would
 * have nothing to tell.
 */
import { ignoreCancel, type Needs } from '#client/core'

export type HomeScreenService = ReturnType<typeof makeHomeScreenService>

declare module '#client/core' {
  interface Services {
    HomeScreenService: HomeScreenService
  }
}
declare module '#shared/settings/settings' {
  interface UserSettings {
    useClassicHomeScreen?: boolean
  }
}

export const homeScreenNeeds = ['AuthenticationService', 'TavrikUrlService', 'appConfig', 'Elements'] as const

export function makeHomeScreenService({
  AuthenticationService,
  TavrikUrlService,
  appConfig,
  Elements,
}: Needs<(typeof homeScreenNeeds)[number]>) {
  const hasBoth = (): boolean =>
    appConfig.get('supportsUserDashboard') && Elements.has('tavrik-user-dashboard') && !AuthenticationService.isGuest()
  return {
    shouldUseClassicHomeScreen(): boolean {
      const { useClassicHomeScreen, recentListShortIds } = AuthenticationService.getUserSettings()
      return !hasBoth() || (useClassicHomeScreen ?? !recentListShortIds.length)
    },
    shouldOfferClassicHomeScreen: hasBoth,
    /** The state reads the choice when it is entered. */
    async setUseClassHomeScreen(useClassicHomeScreen: boolean): Promise<void> {
      await AuthenticationService.updateUserSettings({ useClassicHomeScreen })
      // Whoever has gone on meanwhile stays there.
      await TavrikUrlService.goToState({ name: 'index', options: { reload: true } }).catch(ignoreCancel)
    },
  }
}
