/** The way down to what is open. What is open itself is the title, and no part of it. */
import type { List, Workspace } from '#contract/lists'

type ById = Readonly<Partial<Record<number, Workspace>>>

/** From the top down, as far as the person sees them. */
export function findWorkspacesAbove(workspace: Workspace | null, list: List | null, known: ById): Workspace[] {
  const chain: Workspace[] = []
  const parentOf = ({ parentWorkspaceId }: Workspace) => known[parentWorkspaceId ?? Number.NaN]
  // Two moves that cross can make a circle, until the server has answered.
  for (let each = workspace ?? undefined; each && !chain.includes(each); each = parentOf(each)) chain.unshift(each)
  return list ? chain : chain.slice(0, -1)
}
