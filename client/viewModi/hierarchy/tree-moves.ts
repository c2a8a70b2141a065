/** Where keys and tools move an entry of a tree. Pure: what can't be done is nothing. */
import type { ListEntry } from '#contract/entries'
import { type SubentryKeys, subentryPathToDepth } from '#shared/entries/subentry-paths'

export interface TreeMove {
  /** It comes right behind this one. */
  anchor: ListEntry | undefined
  depth: number
}

/** One level deeper or less deep, below the row above. */
export function moveSideways(
  rows: readonly ListEntry[],
  entry: ListEntry,
  way: 1 | -1,
  { path }: SubentryKeys,
): TreeMove | undefined {
  const anchor = rows[rows.findIndex(({ uuid }) => uuid === entry.uuid) - 1]
  const depth = subentryPathToDepth(entry[path]) + way
  if (!anchor || depth < 0 || depth > subentryPathToDepth(anchor[path]) + 1) return undefined
  return { anchor, depth }
}

/** One place up or down among its siblings. `rows`: all of the tree, in its order. */
export function moveAmongSiblings(
  rows: readonly ListEntry[],
  entry: ListEntry,
  way: 1 | -1,
  { path, parents }: SubentryKeys,
): TreeMove | undefined {
  const parentOf = (each: ListEntry) => each[parents]?.at(-1)
  const siblings = rows.filter(each => parentOf(each) === parentOf(entry))
  const place = siblings.findIndex(({ uuid }) => uuid === entry.uuid)
  if (!siblings[place + way]) return undefined
  const depth = subentryPathToDepth(entry[path])
  const parent = rows.find(({ uuid }) => uuid === parentOf(entry))
  return { anchor: (way > 0 ? siblings[place + 1] : siblings[place - 2]) ?? parent, depth }
}
