/** The subentries of a table, for one that shows them below their parents. */
import type { ListEntry } from '#contract/entries'
import type { ListElement } from '#contract/lists'
import { subentryKeysOf } from '#shared/entries/subentry-paths'

export interface EntryTree {
  topLevelEntries: readonly ListEntry[]
  /** By the uuid of their parent. */
  sortedEntriesByDirectParent: ReadonlyMap<string, readonly ListEntry[]>
}

/**
 * Where a filter hides the parent, an entry stands below the next one above that it lets pass. `isSorted`: the entries
 * have an order of their own, which holds among siblings; else it is that of the tree.
 */
export function arrangeTree(
  entries: readonly ListEntry[],
  element: Pick<ListElement, 'uuid'>,
  isSorted: boolean,
): EntryTree {
  const { parents, path } = subentryKeysOf(element)
  const pathOf = (entry: ListEntry) => entry[path] ?? ''
  const inOrder = isSorted
    ? entries
    : entries.toSorted((one, other) => (pathOf(one) < pathOf(other) ? -1 : Number(pathOf(one) > pathOf(other))))
  const present = new Set(entries.map(({ uuid }) => uuid))
  const topLevelEntries: ListEntry[] = []
  const sortedEntriesByDirectParent = new Map<string, ListEntry[]>()
  for (const entry of inOrder) {
    const parent = entry[parents]?.findLast(uuid => present.has(uuid))
    if (parent === undefined) topLevelEntries.push(entry)
    else {
      const siblings = sortedEntriesByDirectParent.get(parent)
      if (siblings) siblings.push(entry)
      else sortedEntriesByDirectParent.set(parent, [entry])
    }
  }
  return { topLevelEntries, sortedEntriesByDirectParent }
}
