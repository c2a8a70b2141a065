/**
 * `HomeScreenService`: which of the two home screens a person sees. The choice lies in their settings; without a
 * dashboard there is none to make. Where there is no task at all, people begin with the folders: their dashboard would
 * have nothing to tell.
 */
import { ignoreCancel, type Needs, timeout } from '#client/core'
import { isListSomeKindOfTaskList } from '#shared/lists/resource-types'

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

export const homeScreenNeeds = [
  'AuthenticationService',
  'SelectedOrganizationService',
  'TavrikStore',
  'TavrikUrlService',
  'appConfig',
  'Elements',
] as const

/** In milliseconds: so long the first home of all waits for an answer. */
const patienceMs = 3000

export function makeHomeScreenService({
  AuthenticationService,
  SelectedOrganizationService,
  TavrikStore,
  TavrikUrlService,
  appConfig,
  Elements,
}: Needs<(typeof homeScreenNeeds)[number]>) {
  const hasBoth = (): boolean =>
    appConfig.get('supportsUserDashboard') && Elements.has('tavrik-user-dashboard') && !AuthenticationService.isGuest()
  async function hasTask(): Promise<boolean> {
    const workspaces = await SelectedOrganizationService.getWorkspacesWithLists()
    const lists = workspaces.flatMap(({ lists = [] }) => lists.filter(isListSomeKindOfTaskList))
    if (!lists.length) return false
    const sources = lists.map(({ id }) => ({ listId: id }))
    const { listEntries } = await TavrikStore.globalEntries().load({ sources, limit: 1 })
    return listEntries.length > 0
  }
  return {
    async shouldUseClassicHomeScreen(): Promise<boolean> {
      const { useClassicHomeScreen, recentListShortIds } = AuthenticationService.getUserSettings()
      if (!hasBoth()) return true
      if (useClassicHomeScreen !== undefined) return useClassicHomeScreen
      // Who has opened a list knows what is in there.
      return !recentListShortIds.length && !(await timeout(hasTask(), patienceMs).catch(() => false))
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
