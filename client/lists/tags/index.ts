/** The user's own marks on entries, and what their personal views are filtered by. */
export { newTagColor } from './new-tag-color'
export { tavrikAssignedToUserId$, tavrikUserTagsFilterByTagId$ } from './shared-filters'
export type { UserTagsService, UserTagsSettings } from './user-tags-service'
