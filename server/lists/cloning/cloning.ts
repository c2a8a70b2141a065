/**
 * What other areas keep of a list or workspace goes into its copy too. A file `<area>.cloning.ts` says how, as its
 * default export.
 */

import type { EntryValues, ListEntry } from '#contract/entries'
import type { ListElement } from '#contract/lists'
import type { User } from '#contract/users'
import type { Change } from '../../action'
import type { Step } from '../../entries/step'
import type { WriteContext } from '../../rights/rights'
import type { Runtime } from '../../runtime'

export interface CloningCall extends WriteContext {
  runtime: Runtime
  user: User
}

/**
 * Each `yield` may end a write, and says what it changed. What follows goes on with the call that it answers with, which
 * has a time of its own.
 */
export type CloningSteps<Result> = Generator<Change[], Result, CloningCall>

export interface CopiedList {
  sourceListId: number
  targetListId: number
  /** Those that the person sees. */
  elements: readonly (readonly [original: ListElement, copy: ListElement])[]
  categoryIds: ReadonlyMap<number, number>
  /** Of whatever was copied. */
  uuidOfCopy(original: string): string
}
/** With its entries, and what becomes of values that name anything in it. */
export interface FilledList extends CopiedList {
  /** The originals. */
  entries: readonly ListEntry[]
  findCopy(step: Step, original: ListEntry): ListEntry | undefined
  /** Of an entry, or of what entries are made from. */
  copyValues(step: Step, values: EntryValues): EntryValues
}
export interface CopiedWorkspace {
  sourceWorkspaceId: number
  targetWorkspaceId: number
  /** Of all lists that were copied along, also in other workspaces. */
  listIds: ReadonlyMap<number, number>
}

export interface Cloning {
  list?(call: CloningCall, copied: FilledList): Change[]
  workspace?(call: CloningCall, copied: CopiedWorkspace): Change[]
}
export const defineCloning = (cloning: Cloning): Cloning => cloning
