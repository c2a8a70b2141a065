/** The state of the open list, and what cards and dialogs everywhere ask about entries. */
import { module } from '#client/core'
import type texts from '#localization/en/lists.entries.json'
import { makeBulkOperationService } from './entries/bulk-operation-service'
import { makeEntryService } from './entries/entry-service'
import { globalAddEntryNeeds, makeGlobalAddEntryService } from './entries/global-add-entry-service'
import { makeFilterDialogService } from './filters/filter-dialog-service'
import { makeListFilterService } from './filters/list-filter-service'
import { makeStringifyFilterTree } from './filters/stringify-filter-tree'
import { makeCollectionService } from './open-list/collection-service'
import { makeSelectedEntries, selectedEntriesNeeds } from './selection/selected-entries'

export default module('mobrin.list')
  .factory('CollectionService', [], makeCollectionService)
  .factory('CollectionServiceSelectedEntries', selectedEntriesNeeds, makeSelectedEntries)
  .factory('EntryService', ['Injector'], ({ Injector }) => makeEntryService(Injector))
  .factory('GlobalAddEntryService', globalAddEntryNeeds, makeGlobalAddEntryService)
  .factory('BulkOperationService', ['Injector'], ({ Injector }) => makeBulkOperationService(Injector))
  .factory('ListFilterService', ['CollectionService'], makeListFilterService)
  .factory('stringifyFilterTree', ['TavrikStore', 'AppRules'], makeStringifyFilterTree)
  .factory('FilterDialogService', ['Injector'], ({ Injector }) => makeFilterDialogService(Injector))

declare module '#client/core' {
  interface Texts extends EntryTexts {}
}
type EntryTexts = typeof texts
