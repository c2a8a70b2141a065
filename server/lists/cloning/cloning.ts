/**
 * What other areas keep of a list or workspace goes into its copy too. A file `<area>.cloning.ts` says how, as its
 * default export.
 */

import type { ListElement } from '#contract/lists'
import type { User } from '#contract/users'
import type { Change } from '../../action'
import type { WriteContext } from '../../rights/rights'
import type { Runtime } from '../../runtime'

export interface CloningCall extends WriteContext {
  runtime: Runtime
  user: User
}

export interface CopiedList {
  sourceListId: number
  targetListId: number
  /** Those that the person sees. */
  elements: readonly (readonly [original: ListElement, copy: ListElement])[]
  categoryIds: ReadonlyMap<number, number>
}
export interface CopiedWorkspace {
  sourceWorkspaceId: number
  targetWorkspaceId: number
  /** Of all lists that were copied along, also in other workspaces. */
  listIds: ReadonlyMap<number, number>
}

export interface Cloning {
  list?(call: CloningCall, copied: CopiedList): Change[]
  workspace?(call: CloningCall, copied: CopiedWorkspace): Change[]
}
export const defineCloning = (cloning: Cloning): Cloning => cloning
