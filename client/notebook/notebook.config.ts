/** The notebook app: notebooks at home and in the sidebar, and nothing of lists, boards and calendars around them. */
import { configure } from '#client/shell'
import { isListNotesList } from '#shared/lists/resource-types'
import { viewTypes } from '#shared/views/view-types'

export default configure('quillbrook', config => {
  config.assign({ supportsNotebooks: true, supportsTaskLists: true, supportsUserViews: false })
  // Phones show it in the first tab of their own.
  config.transformComponent('tavrik-home-screen', [], () => 'tavrik-notebooks-home-screen')
  const absent = [
    'tavrik-base-app-settings',
    'tavrik-chats-button',
    'tavrik-docked-chats',
    'tavrik-navigation-personal-views',
  ] as const
  for (const part of absent) config.transformComponent(part, [], () => null)
  config.transformComponent('tavrik-workspace-state-explorer', [], () => 'tavrik-notebook-entrance')
  config.setInContext('restartOnboardingFlow', null)
  config.setInContext(
    'installApp',
    ['TavrikStore', 'AuthenticationService', 'appConfig', 'globals'],
    services => async () => {
      const { TavrikStore, AuthenticationService, appConfig, globals } = services
      // What lies on the device opens all the same; the next screen with a connection asks again.
      if (!TavrikStore.isOnline()) return null
      const { appType } = globals
      // Whoever uses another app of the suite is asked first.
      const isKnown = AuthenticationService.currentUser?.appInstances?.length
      const ask = isKnown ? appConfig.getInContext('InstallAppDialog') : null
      if (ask) return (await ask({ appType })).open().catch(() => window.close())
      const options = { addToUndoStack: false, waitForServerResponse: true, manualErrorHandling: true }
      await TavrikStore.dispatch(TavrikStore.currentUser().installApp({ appType }), options)
      return TavrikStore.syncAllUserResources()
    },
  )
  config.setInContext('loadPreferredListViewParams', [], (_, { list, similarViewAllId }) =>
    isListNotesList(list)
      ? { viewType: viewTypes.OUTLINE, autoCreatePreferredViewType: true }
      : { viewType: 'any' as const, autoCreatePreferredViewType: false, similarViewAllId },
  )
})
