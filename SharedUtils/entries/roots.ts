/**
 * The places of the entries at the top of a list's tree. Finding one takes a walk over the list; in a long list only
 * those are written that come or move.
 */
import { difference } from 'es-toolkit'
import type { EntryValues, ListEntry } from '#contract/entries'
import type { EntryData, EntryStep } from './data'
import { findEntries, getEntry, type SubentryTree, uuidsOf, writeEntry } from './rules'
import { compareRoots, hasValues, makeHierarchyError, makeSegmentBetween, valuesOfRoot } from './subentry-paths'
import { removeFromParents, settleBelow, settleBelowAll } from './tree'

/**
 * Up to here the roots are numbered without gaps. Beyond, one entry that leaves would rewrite the whole list, for
 * everybody who has it.
 */
const maxNumberedRoots = 1000
/** Each entry more at the same place makes paths longer: from here on all are numbered anew. */
const maxSegmentLength = 64

/**
 * Gives the roots their places after some came, moved or left. Who comes without a `sortOrder` stands behind those that
 * are there.
 */
export function settleRoots(step: EntryStep, tree: SubentryTree, coming: readonly string[] = []): void {
  const isNumbered = areRootsNumbered(tree, findRoots(step, tree))
  if (!isNumbered && coming.length === 0) return

  if (!isNumbered && appendRoots(step, tree, coming)) return

  const isComing = new Set(coming)
  const staying = [...findRoots(step, tree)].filter(({ uuid }) => !isComing.has(uuid))
  const arrived = findEntries(step, tree.listId, coming).filter(entry => isRoot(tree, entry))
  const placed = withOrders(tree, staying, arrived)
  if (isNumbered || !placeBetween(step, tree, staying, placed)) numberRoots(step, tree, [...staying, ...placed])
}

/** Where people read the places as numbers, a gap would show. */
const areRootsNumbered = (tree: SubentryTree, roots: Iterable<ListEntry>): boolean =>
  tree.element.elementData?.showPath === true || !hasMore(roots, maxNumberedRoots)

/**
 * Closes the gaps before some leave for a place below others. What lies below those that move up is then written once:
 * with the new number of its root.
 */
export function settleRootsWithout(step: EntryStep, tree: SubentryTree, leaving: readonly ListEntry[]): void {
  if (leaving.every(entry => entry[tree.parents]?.length)) return
  const isLeaving = new Set(uuidsOf(leaving))
  const staying = [...findRoots(step, tree)].filter(({ uuid }) => !isLeaving.has(uuid))
  if (areRootsNumbered(tree, staying)) numberRoots(step, tree, staying)
}

/** New entries come last. Where everybody else has a place, theirs follow from the ends alone. */
function appendRoots(step: EntryStep, tree: SubentryTree, coming: readonly string[]): boolean {
  const ends = step.ends?.(tree.listId)
  const arrived = findEntries(step, tree.listId, coming).filter(entry => isRoot(tree, entry))
  const isNew = (root: ListEntry) =>
    root[tree.connected] === false && typeof root[tree.sortOrder] !== 'number' && !root[tree.path]
  if (!ends?.lastRootPath || ends.unplacedRoots !== arrived.length || !arrived.every(isNew)) return false
  let path = ends.lastRootPath
  const paths = arrived.map(() => {
    path = makeSegmentBetween(path, '')
    return path
  })
  if (paths.some(segment => segment.length > maxSegmentLength)) return false
  for (const [place, root] of arrived.entries()) {
    const placed = { ...root, [tree.sortOrder]: ends.lastRootOrder + 1 + place }
    placeRoot(step, tree, placed, { ...valuesOfRoot(tree, placed, 0, undefined), [tree.path]: paths[place] })
  }
  return true
}

const isRoot = (tree: SubentryTree, entry: ListEntry) => !entry.deprecated_at && !entry[tree.parents]?.length
export function* findRoots(data: EntryData, tree: SubentryTree) {
  for (const entry of data.entries(tree.listId)?.values() ?? []) if (isRoot(tree, entry)) yield entry
}
function hasMore(values: Iterable<unknown>, limit: number): boolean {
  let count = 0
  for (const _ of values) if (++count > limit) return true
  return false
}

function withOrders(tree: SubentryTree, staying: readonly ListEntry[], coming: readonly ListEntry[]): ListEntry[] {
  const last = new Map<unknown, number>()
  const lastOf = (root: ListEntry) => last.get(root[tree.connected]) ?? 0
  for (const root of staying) last.set(root[tree.connected], Math.max(lastOf(root), root[tree.sortOrder] ?? 0))
  return coming.map(root => {
    if (typeof root[tree.sortOrder] === 'number') return root
    last.set(root[tree.connected], lastOf(root) + 1)
    return { ...root, [tree.sortOrder]: lastOf(root) }
  })
}

function placeRoot(step: EntryStep, tree: SubentryTree, root: ListEntry, values: EntryValues): ListEntry {
  if (hasValues(root, values)) return root
  const placed = writeEntry(step, root, values)
  settleBelow(step, tree, placed)
  return placed
}

function numberRoots(step: EntryStep, tree: SubentryTree, roots: ListEntry[]): void {
  let previous: ListEntry | undefined
  for (const [index, root] of roots.sort(compareRoots(tree)).entries()) {
    previous = placeRoot(step, tree, root, valuesOfRoot(tree, root, index + 1, previous))
  }
}

/** Places a few among many that stay as they are. False where all have to be numbered for that. */
function placeBetween(
  step: EntryStep,
  tree: SubentryTree,
  staying: readonly ListEntry[],
  coming: readonly ListEntry[],
): boolean {
  const inOrder = coming.toSorted(compareRoots(tree))
  const gaps = measureGaps(tree, staying, inOrder)
  if (!gaps) return false
  // Where nobody stays between two that come, both stand before the same neighbour.
  for (const [place, gap] of [...gaps.entries()].reverse()) gap.first ||= gaps[place + 1]?.first ?? ''
  let last = ''
  const segments = inOrder.map((_, place) => {
    last = makeSegmentBetween(gaps[place]?.last || last, gaps[place + 1]?.first)
    return last
  })
  if (segments.some(segment => segment.length > maxSegmentLength)) return false
  for (const [place, root] of inOrder.entries())
    placeRoot(step, tree, root, { ...valuesOfRoot(tree, root, 0, undefined), [tree.path]: segments[place] })
  return true
}

/** The first and the last path before, between and behind those that come. Undefined where somebody has none. */
function measureGaps(tree: SubentryTree, staying: readonly ListEntry[], inOrder: readonly ListEntry[]) {
  const compare = compareRoots(tree)
  const gaps = Array.from({ length: inOrder.length + 1 }, () => ({ first: '', last: '' }))
  for (const root of staying) {
    const path = root[tree.path]
    if (!path) return undefined
    let [from, to] = [0, inOrder.length]
    while (from < to) {
      const middle = (from + to) >> 1
      if (compare(inOrder[middle] as ListEntry, root) < 0) from = middle + 1
      else to = middle
    }
    const gap = gaps[from] as (typeof gaps)[number]
    if (!gap.first || path < gap.first) gap.first = path
    if (path > gap.last) gap.last = path
  }
  return gaps
}

/**
 * Entries that lose their parent stand at the top from now on, unconnected and behind the others. They still need
 * places there.
 */
export function makeRoots(step: EntryStep, tree: SubentryTree, entries: readonly ListEntry[]): void {
  const values: EntryValues = {}
  values[tree.parents] = []
  values[tree.sortOrder] = null
  values[tree.connected] = false
  for (const entry of entries) writeEntry(step, entry, values)
}

/**
 * After an entry names other children than before: those that came leave their former parents, those that went become
 * roots.
 */
export function adoptChildren(
  step: EntryStep,
  tree: SubentryTree,
  before: ListEntry | undefined,
  entry: ListEntry,
): void {
  const old = before?.[tree.references] ?? []
  const held = entry[tree.references] ?? []
  const came = difference(held, old).map(uuid => getEntry(step, tree.listId, uuid))
  const went = difference(old, held)
  if (came.some(({ uuid }) => uuid === entry.uuid || entry[tree.parents]?.includes(uuid))) throw makeHierarchyError()

  const parents = removeFromParents(step, tree, came)
  if (!went.length) settleRootsWithout(step, tree, came)
  makeRoots(step, tree, findEntries(step, tree.listId, went))
  settleBelowAll(step, tree, [entry.uuid, ...parents])
  if (went.length) settleRoots(step, tree, went)
}
