/** Walks through the tree of blocks. What a walk costs depends on the page, never on the notebook. */
import type { ListEntry } from '#contract/entries'
import type { NotesReader } from './notes'

export const childrenOf = (notes: NotesReader, entry: ListEntry): ListEntry[] =>
  (entry[notes.keys.references] ?? []).flatMap(uuid => notes.get(uuid) ?? [])
export const hasChildren = (notes: NotesReader, entry: ListEntry): boolean =>
  (entry[notes.keys.references] ?? []).some(uuid => notes.get(uuid))
export const parentOf = (notes: NotesReader, entry: ListEntry): ListEntry | undefined =>
  notes.get(entry[notes.keys.parents]?.at(-1))

export interface PlacedBlock {
  entry: ListEntry
  /** 1 for those right below the root, whatever that is. */
  level: number
}

/** All below an entry as they are read, without what collapsed blocks hide. */
export function walkBelow(
  notes: NotesReader,
  root: ListEntry,
  isCollapsed: (uuid: string) => boolean = () => false,
): PlacedBlock[] {
  const found: PlacedBlock[] = []
  const seen = new Set([root.uuid])
  const open: PlacedBlock[] = [{ entry: root, level: 0 }]
  for (let parent = open.pop(); parent; parent = open.pop()) {
    if (parent.level > 0) {
      // Broken data could lead round in a circle.
      if (seen.has(parent.entry.uuid)) continue
      seen.add(parent.entry.uuid)
      found.push(parent)
      if (isCollapsed(parent.entry.uuid)) continue
    }
    const level = parent.level + 1
    for (const entry of childrenOf(notes, parent.entry).reverse()) open.push({ entry, level })
  }
  return found
}

/** The one before it in the whole outline, also where that is hidden. Nothing before the first page. */
export function findEntryAbove(notes: NotesReader, entry: ListEntry): ListEntry | undefined {
  const parent = parentOf(notes, entry)
  if (!parent) return undefined
  const siblings = childrenOf(notes, parent)
  let above = siblings[siblings.findIndex(({ uuid }) => uuid === entry.uuid) - 1]
  if (!above) return parent
  for (let last = childrenOf(notes, above).at(-1); last; last = childrenOf(notes, last).at(-1)) above = last
  return above
}
