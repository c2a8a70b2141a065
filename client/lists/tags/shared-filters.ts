/** What the user's own views are filtered by, shared between their headings and the views. */
import { ObservableValue } from '#client/core'

/** Absent: the user's own assignments. */
export const tavrikAssignedToUserId$ = ObservableValue<number | undefined>(undefined)
/** Absent: entries with any tag. */
export const tavrikUserTagsFilterByTagId$ = ObservableValue<number | undefined>(undefined)
