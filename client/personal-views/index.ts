/** What a person sees of all their lists at once, and what dashboards and searches over many lists share with that. */
import type texts from '#localization/en/personal-views.json'

export { EntryRows } from './entries/entry-rows'
export { type FieldsByListId, followFieldsOfLists } from './entries/fields-of-lists'
export { type GroupedEntries, openGroupedEntries } from './entries/grouped-entries'
export { openPersonalView, type PersonalView, type PersonalViewProps } from './frame/open-view'
export { ViewFrame, type ViewTool } from './frame/view-frame'
export { byHand, orderFor } from './lists/order-tool'
export { showDatesFrom } from './lists/shown-dates'
export type { EntryCondition } from './panels/global-entries-sidepanel.dialog'
export { VirtualEntryList } from './panels/virtual-entry-list'
export { RecentEntries } from './recent/recent-entries'
export type { UserViewSourceSelectionService } from './sources/source-selection-service'
export { type UserViewFilter, UserViewFilterLogic } from './virtual/user-view-filter-logic'
export type { VirtualCategory, VirtualElement } from './virtual/virtual-elements'
export type { VirtualElementsService } from './virtual/virtual-elements-service'

declare module '#client/core' {
  interface Texts extends PersonalViewTexts {}
}
type PersonalViewTexts = typeof texts
