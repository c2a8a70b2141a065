/** The open list: its entries, which of them are selected, and how it is shown. */

export type { SelectedFilterRequest } from './bar/filter-button'
export { type SavedViews, SavedViewTabs } from './bar/saved-view-tabs'
export * from './buttons'
export * from './commands'
export {
  BulkOperationModi,
  type BulkOperationModus,
  type ChosenValue,
  type SetValueRequest,
} from './entries/bulk-operation-service'
export { countEntries } from './entries/count-entries'
export { arrivesByKeys, comeByKeys, goToNeighbour, setupEntryDetailsDialogShortcuts } from './entries/details-shortcuts'
export {
  choiceOf,
  type EntryChoice,
  type EntryCommandName,
  offerEntryCommands,
} from './entries/entry-commands'
export type { EntryDetailsRequest } from './entries/entry-service'
export type { QuickAddRequest } from './entries/global-add-entry-service'
export { explainFormerReaders, explainNewReaders, namePeople, nameReadersOfOne } from './entries/new-readers'
export { SelectedEntriesLogic } from './entries/selected-entries-logic'
export { explainLostValues, explainWhatStays, findLostValues } from './entries/what-stays'
export { entriesInSight } from './entries-in-sight'
export { type EntryRights, withoutDialogs } from './entry-rights'
export { isFilterOfView, readFilterOfView, setFilterOfView } from './filters/filter-of-view'
export { nameInSentence } from './name-in-sentence'
export { followNewEntries } from './new-entries'
export { nextListColor } from './new-list/list-colors'
export { openElements } from './open-elements'
export { type OpenEntries, openEntries } from './open-entries'
export { followEntryCounts } from './open-list/follow-entry-counts'
export { revealOpenEntry } from './open-list/reveal-open-entry'
export { followFilter, openListEntries, reportVisibleEntries } from './open-list-entries'
export { type ElementConfig, elementConfigOf, type OpenListView, type ViewSettings } from './open-view'
export { selectionOf } from './selection/list-selection'
export { offerSelection } from './selection/offer-selection'
export {
  defineListView,
  type ListCommands,
  type ListSelection,
  type ListViewContext,
  type ListViewDefinition,
  type ListViewProps,
  type ViewSettingsProps,
} from './views/define-list-view'
export { showChangeForAllToast, showSharedViewToast } from './views/shared-view'
