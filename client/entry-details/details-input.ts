import type { Activity } from '#contract/activities'
import type { ListEntry } from '#contract/entries'
import type { List } from '#contract/lists'

/** What both details dialogs are opened with. */
export interface EntryDetailsInput {
  list: List
  /** Shown at once. */
  listEntry: ListEntry
  /** The record may be old: the present one is asked for. */
  reloadListEntry?: boolean
  /** False where the dialog belongs to an address and goes with it. */
  closeOnStateChange?: boolean
  collapsed?: boolean
  scrollDownInitially?: boolean
  /** The title can be typed as soon as it stands there. */
  beginsWithTitle?: boolean
  /** The comment to which the composer begins an answer. */
  replyToActivity?: Activity | null
  showActivities?: boolean
}
