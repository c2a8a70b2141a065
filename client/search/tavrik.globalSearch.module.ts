import { module } from '#client/core'
import { makeGlobalSearchService } from './global-search-service'
import { makeRecentGlobalSearchQueriesService } from './recent-queries'

export default module('tavrik.globalSearch', { requires: ['tavrik.ui', 'mobrin.utils'] })
  .factory('GlobalSearchService', ['ApplicationEventBus', 'TavrikUiDialogService'], makeGlobalSearchService)
  .factory(
    'RecentGlobalSearchQueriesService',
    ['AuthenticationService', 'PageScope'],
    makeRecentGlobalSearchQueriesService,
  )
  .run(
    ['GlobalShortcutsService', 'GlobalSearchService', 'appConfig'],
    ({ GlobalShortcutsService, GlobalSearchService, appConfig }) => {
      if (appConfig.get('supportsGlobalSearchShortcut'))
        GlobalShortcutsService.handle('OPEN_GLOBAL_SEARCH', GlobalSearchService.handleShortcut)
    },
  )
