/** The user's own marks on entries, and what their personal views are filtered by. */

export { loadUserTags } from './load-user-tags'
export { newTagColor } from './new-tag-color'
export { AssignedToMeFilter, UserTagsFilter } from './personal-filters'
export { tavrikAssignedToUserId$, tavrikUserTagsFilterByTagId$ } from './shared-filters'
export { TaskProgressBar } from './task-progress-bar'
export { UserTagsControl } from './user-tags-control'
export type { UserTagsService, UserTagsSettings } from './user-tags-service'
