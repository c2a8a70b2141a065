import type { EntryDetailsRequest } from '#client/lists'

/** What both details dialogs are opened with. */
export interface EntryDetailsInput extends EntryDetailsRequest {
  /** False where the dialog belongs to an address and goes with it. */
  closeOnStateChange?: boolean
  collapsed?: boolean
  showActivities?: boolean
}
