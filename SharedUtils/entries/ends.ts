/**
 * How far the orders of a list reach, kept up while entries change: so a new entry finds its place at an end without a walk
 * over the list.
 */
import type { ListEntry } from '#contract/entries'
import type { SubentryKeys } from './subentry-paths'

export interface ListEnds {
  /** Of all entries that have a number, archived ones too. Undefined where none has. */
  readonly lowest: number | undefined
  readonly highest: number | undefined
  /** Of the unconnected roots of the tree. */
  readonly lastRootOrder: number
  /** Of all roots. */
  readonly lastRootPath: string
  /** Roots that still need a place. */
  readonly unplacedRoots: number
}
type Ends = { -readonly [Key in keyof ListEnds]: ListEnds[Key] }

const isRoot = (keys: SubentryKeys, entry: ListEntry) => !entry.deprecated_at && !entry[keys.parents]?.length
const isUnplaced = (keys: SubentryKeys, entry: ListEntry) =>
  !entry[keys.path] || (entry[keys.connected] === false && typeof entry[keys.sortOrder] !== 'number')

function include(ends: Ends, entry: ListEntry, keys: SubentryKeys | undefined): void {
  const order = Number(entry.sortOrder ?? 0)
  if (order) {
    ends.lowest = Math.min(ends.lowest ?? order, order)
    ends.highest = Math.max(ends.highest ?? order, order)
  }
  if (!keys || !isRoot(keys, entry)) return
  if (isUnplaced(keys, entry)) ends.unplacedRoots++
  if (entry[keys.connected] === false) ends.lastRootOrder = Math.max(ends.lastRootOrder, entry[keys.sortOrder] ?? 0)
  const path = entry[keys.path] ?? ''
  if (path > ends.lastRootPath) ends.lastRootPath = path
}

export function findEnds(entries: Iterable<ListEntry>, keys: SubentryKeys | undefined): ListEnds {
  const ends: Ends = { lowest: undefined, highest: undefined, lastRootOrder: 0, lastRootPath: '', unplacedRoots: 0 }
  for (const entry of entries) include(ends, entry, keys)
  return ends
}

/** Undefined where an entry has left an end: who stands there now shows only the list. */
export function followEnds(
  ends: ListEnds,
  before: ListEntry | undefined,
  after: ListEntry | undefined,
  keys: SubentryKeys | undefined,
): ListEnds | undefined {
  const next: Ends = { ...ends }
  if (after) include(next, after, keys)
  if (!before) return next
  const order = Number(before.sortOrder ?? 0)
  const hasMoved = order !== Number(after?.sortOrder ?? 0)
  if (hasMoved && (order === ends.lowest || order === ends.highest)) return undefined
  if (!keys || !isRoot(keys, before)) return next
  if (isUnplaced(keys, before)) next.unplacedRoots--
  const stays = after && isRoot(keys, after)
  const wasLast = before[keys.connected] === false && before[keys.sortOrder] === ends.lastRootOrder
  const hasLost = (key: 'path' | 'sortOrder' | 'connected') => !stays || after[keys[key]] !== before[keys[key]]
  const isLost = wasLast && (hasLost('sortOrder') || hasLost('connected'))
  return isLost || (before[keys.path] === ends.lastRootPath && ends.lastRootPath && hasLost('path')) ? undefined : next
}
