/** What people choose in the setup, and what is made of it. */
import type { List } from '#contract/lists'
import type { OfferedView } from './project-preview'

export interface SetupInputs {
  projectName: string
  organizationName: string
  /** Up to three. */
  tasks: readonly string[]
  viewType: OfferedView
  emails: readonly string[]
}
/** In a dry run nothing is made: the inputs are the answer. */
export type SetupResult = List | SetupInputs
