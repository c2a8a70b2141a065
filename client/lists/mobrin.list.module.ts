/** The state of the open list, and what cards and dialogs everywhere ask about entries. */
import { carryOut, module, text } from '#client/core'
import { showGoneToast } from '#client/shell'
import { hasDialog } from '#client/ui'
import type texts from '#localization/en/lists.entries.json'
import type viewTexts from '#localization/en/lists.views.json'
import { textEllipsis } from '#shared/formats/entries'
import { makeChangeContext } from './change-context'
import { makeBulkOperationService } from './entries/bulk-operation-service'
import { makeEntryService } from './entries/entry-service'
import { globalAddEntryNeeds, makeGlobalAddEntryService } from './entries/global-add-entry-service'
import { makeFilterDialogService } from './filters/filter-dialog-service'
import { makeListFilterService } from './filters/list-filter-service'
import { makeStringifyFilterTree } from './filters/stringify-filter-tree'
import { makeCollectionService } from './open-list/collection-service'
import { makeOutOfSightToast } from './out-of-sight'
import { followOpenEntries } from './selection/follow-open-entries'
import { makeSelectedEntries, selectedEntriesNeeds } from './selection/selected-entries'
import { catalogueNeeds, makeListViewCatalogue, makeUserViewCatalogue } from './views/catalogue'

/**
 * The array beside each factory names the services that it is handed, so a factory that needs one
 * more must have it listed there too. Those that get the `Injector` can look services up later,
 * when they are used. The `run` steps connect listeners to the event bus, the store and the
 * shortcuts. The module under `new-list` adds to the same name without repeating `requires`.
 */
export default module('mobrin.list', { requires: ['tavrik.ui'] })
  .factory('CollectionService', [], makeCollectionService)
  .factory('CollectionServiceSelectedEntries', selectedEntriesNeeds, makeSelectedEntries)
  .factory('EntryService', ['Injector'], ({ Injector }) => makeEntryService(Injector))
  .factory('GlobalAddEntryService', globalAddEntryNeeds, makeGlobalAddEntryService)
  .factory('BulkOperationService', ['Injector'], ({ Injector }) => makeBulkOperationService(Injector))
  .factory('ListFilterService', ['CollectionService'], makeListFilterService)
  .factory('stringifyFilterTree', ['TavrikStore', 'AppRules', 'AuthenticationService'], makeStringifyFilterTree)
  .factory('FilterDialogService', ['Injector'], ({ Injector }) => makeFilterDialogService(Injector))
  .factory('getTranslatedListViewModes', catalogueNeeds, makeListViewCatalogue)
  .factory('getTranslatedUserViewModes', catalogueNeeds, makeUserViewCatalogue)
  .run(['ApplicationEventBus', 'Injector'], followOpenEntries)
  .run(['ApplicationEventBus', 'AuthenticationService', 'TavrikStore', 'ToastService'], needed =>
    needed.ApplicationEventBus.on('tavrik-entries-out-of-sight', makeOutOfSightToast(needed)),
  )
  .run(['ApplicationEventBus', 'ToastService'], needed =>
    needed.ApplicationEventBus.on('tavrik-new-entry-taken', ({ title }) =>
      showGoneToast(needed, { title: text('LIST.OUT_OF_SIGHT_ONE', { name: title || textEllipsis }) }),
    ),
  )
  .run(['TavrikStore', 'TavrikUrlService', 'Injector'], needed =>
    needed.TavrikStore.followChangeContext(makeChangeContext(needed)),
  )
  .run(['GlobalShortcutsService', 'appConfig', 'Injector'], ({ GlobalShortcutsService, appConfig, Injector }) => {
    // Whoever turns away from the dialog has asked for nothing.
    const openDialog = () => carryOut(Injector.get('GlobalAddEntryService').openDialog())
    // Both conditions are checked once, when this step runs, so the dialog has to be registered by
    // then; otherwise the shortcut stays without a handler for as long as the page lives. The
    // service itself is fetched only when the shortcut is used.
    if (appConfig.get('supportsGlobalAddEntryShortcut') && hasDialog('GlobalAddEntryDialog'))
      GlobalShortcutsService.handle('OPEN_QUICK_ADD', openDialog)
  })

declare module '#client/core' {
  // Adds the keys of both English files to the texts that `#client/core` knows, so a new key in
  // either file needs no declaration here.
  interface Texts extends EntryTexts {}
}
/**
 * Both files are imported as types alone. This module therefore does not load the texts
 * themselves; they have to be set elsewhere before `text` can find them.
 */
type EntryTexts = typeof texts & typeof viewTexts
