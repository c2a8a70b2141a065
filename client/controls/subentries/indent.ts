/** Where a subentry goes when it is moved a level deeper or up. Pure. */
import type { ListEntry } from '#contract/entries'
import type { SubentryKeys } from '#shared/entries/subentry-paths'

interface Tree {
  /** Whose subtree it is. */
  entry: ListEntry
  /** All of it, in the order of the tree. */
  children: readonly ListEntry[]
  keys: SubentryKeys
}

/** The new parent, and its children from then on. The former parent loses the child by that. */
export interface TreeChange {
  parent: ListEntry
  references: string[]
}

const adopt = (parent: ListEntry | undefined, child: ListEntry, keys: SubentryKeys): TreeChange | undefined =>
  parent && { parent, references: [...(parent[keys.references] ?? []), child.uuid] }

/** Below the entry before it at its own depth, whatever branch that is in. */
export function planIndent(child: ListEntry, { children, keys }: Tree): TreeChange | undefined {
  const depthOf = (entry: ListEntry) => entry[keys.parents]?.length ?? 0
  const peers = children.filter(entry => depthOf(entry) === depthOf(child))
  const place = peers.findIndex(({ uuid }) => uuid === child.uuid)
  return place > 0 ? adopt(peers[place - 1], child, keys) : undefined
}

/** Behind its parent's siblings. What lies right below the entry stays there. */
export function planOutdent(child: ListEntry, { entry, children, keys }: Tree): TreeChange | undefined {
  const parentUuid = child[keys.parents]?.at(-1)
  if (!parentUuid || parentUuid === entry.uuid) return undefined
  const grandparentUuid = children.find(({ uuid }) => uuid === parentUuid)?.[keys.parents]?.at(-1)
  return adopt(
    [entry, ...children].find(({ uuid }) => uuid === grandparentUuid),
    child,
    keys,
  )
}
