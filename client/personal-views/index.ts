/** What a person sees of all their lists at once, and what dashboards and searches over many lists share with that. */
import type texts from '#localization/en/personal-views.json'

export type { UserViewSourceSelectionService } from './sources/source-selection-service'
export { type UserViewFilter, UserViewFilterLogic } from './virtual/user-view-filter-logic'
export type { VirtualCategory, VirtualElement } from './virtual/virtual-elements'
export type { VirtualElementsService } from './virtual/virtual-elements-service'

declare module '#client/core' {
  interface Texts extends PersonalViewTexts {}
}
type PersonalViewTexts = typeof texts
