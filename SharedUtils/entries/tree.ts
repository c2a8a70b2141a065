/**
 * Keeps the tree of a list's entries while they come, go and move: who is whose child, and all that follows from it.
 * What did not change is not written, and below the roots not even read.
 */
import { groupBy } from 'es-toolkit'
import type { EntryValues, ListEntry } from '#contract/entries'
import { compareRoots, evaluateSubentryPathsForElement, hasValues, makeHierarchyError, makeSegmentBetween, valuesBelow, valuesOfRoot } from '../subentry-paths'
import type { EntryData, EntryStep } from './data'
import { getReferenceInList, withoutReferences, withReferences } from './references'
import { findEntries, findEntry, getEntry, readRules, type Tree, uuidsOf, writeEntry } from './rules'

export const findParent = (data: EntryData, tree: Tree, entry: ListEntry): ListEntry | undefined => findEntry(data, tree.listId, entry[tree.parents]?.at(-1))

/** The entries that stand for whole branches: none of the others lies above them. */
export function findTops(tree: Tree, entries: readonly ListEntry[]): ListEntry[] {
  const uuids = new Set(uuidsOf(entries))
  return entries.filter(entry => !entry[tree.parents]?.some(uuid => uuids.has(uuid)))
}

/** Everything below an entry, the upper levels first. */
export function getAllChildrenOfListEntry(data: EntryData, tree: Tree, parentEntry: ListEntry): ListEntry[] {
  const found = new Map([[parentEntry.uuid, parentEntry]])
  // The walk goes on to what is added on the way.
  for (const entry of found.values()) {
    for (const child of findEntries(data, tree.listId, entry[tree.references] ?? [])) if (!found.has(child.uuid)) found.set(child.uuid, child)
  }
  return [...found.values()].slice(1)
}

/** Works out what follows for the entries below one, as far down as anything is other than before. */
export function settleBelow(step: EntryStep, tree: Tree, entry: ListEntry): void {
  const changed = [entry]
  for (let parent = changed.pop(); parent; parent = changed.pop()) {
    const ancestors = new Set([...(parent[tree.parents] ?? []), parent.uuid])
    for (const [index, uuid] of (parent[tree.references] ?? []).entries()) {
      if (ancestors.has(uuid)) throw makeHierarchyError()
      const child = findEntry(step, tree.listId, uuid)
      const values = valuesBelow(tree, parent, index + 1)
      if (child && !hasValues(child, values)) changed.push(writeEntry(step, child, values))
    }
  }
}

/** Puts entries among the children of a parent; without a place they come last. Whose children they were before must have let them go. */
export function addChildren(step: EntryStep, tree: Tree, parent: ListEntry, children: readonly ListEntry[], place?: number): void {
  numberAtFirst(step, tree, parent)
  const held = getEntry(step, tree.listId, parent.uuid)
  const copies = children.map(child => getReferenceInList(child, tree.taskData))
  settleBelow(step, tree, writeEntry(step, held, withReferences(held, tree, copies, place)))
}

const byParent = (tree: Tree, entries: readonly ListEntry[]) => Object.entries(groupBy(entries, entry => entry[tree.parents]?.at(-1) ?? ''))

/**
 * Takes entries from their parents, and answers with these: whoever has put the entries elsewhere settles what stands there still.
 * Until then nobody else is moved, so that an entry that changes its place among its siblings moves only those in between.
 */
export function removeFromParents(step: EntryStep, tree: Tree, entries: readonly ListEntry[]): string[] {
  return byParent(tree, entries).flatMap(([uuid, children]) => {
    const parent = findEntry(step, tree.listId, uuid)
    const uuids = uuidsOf(children)
    if (!parent?.[tree.references]?.some(child => uuids.includes(child))) return []
    writeEntry(step, parent, withoutReferences(parent, tree, uuids))
    return [uuid]
  })
}
export function settleBelowAll(step: EntryStep, tree: Tree, uuids: readonly string[]): void {
  for (const uuid of uuids) settleBelow(step, tree, getEntry(step, tree.listId, uuid))
}

/** Lets the parents of changed entries show them as they are now. */
export function refreshCopiesInParents(step: EntryStep, tree: Tree, uuids: readonly string[]): void {
  for (const [uuid, children] of byParent(tree, findEntries(step, tree.listId, uuids))) {
    const parent = findEntry(step, tree.listId, uuid)
    if (!parent) continue
    const copies = children.filter(child => parent[tree.references]?.includes(child.uuid)).map(child => getReferenceInList(child, tree.taskData))
    const values = withReferences(parent, tree, copies)
    if (!hasValues(parent, values)) writeEntry(step, parent, values)
  }
}

/** Up to here the roots are numbered without gaps. Beyond, one entry that leaves would rewrite the whole list, for everybody who has it. */
const mostNumberedRoots = 1000
/** Each entry more at the same place makes paths longer: from here on all are numbered anew. */
const longestSegment = 64

/** Gives the roots their places after some came, moved or left. Who comes without a `sortOrder` stands behind those that are there. */
export function settleRoots(step: EntryStep, tree: Tree, coming: readonly string[] = []): void {
  // Where people read the places as numbers, a gap would show.
  const isNumbered = tree.element.elementData?.showPath === true || !hasMore(findRoots(step, tree), mostNumberedRoots)
  if (!isNumbered && coming.length === 0) return

  const isComing = new Set(coming)
  const staying = [...findRoots(step, tree)].filter(({ uuid }) => !isComing.has(uuid))
  const arrived = findEntries(step, tree.listId, coming).filter(entry => isRoot(tree, entry))
  const placed = withOrders(tree, staying, arrived)
  if (isNumbered || !placeBetween(step, tree, staying, placed)) numberRoots(step, tree, [...staying, ...placed])
}

const isRoot = (tree: Tree, entry: ListEntry) => !entry.deprecated_at && !entry[tree.parents]?.length
export function* findRoots(data: EntryData, tree: Tree) {
  for (const entry of data.entries(tree.listId)?.values() ?? []) if (isRoot(tree, entry)) yield entry
}
function hasMore(values: Iterable<unknown>, limit: number): boolean {
  let count = 0
  for (const _ of values) if (++count > limit) return true
  return false
}

function withOrders(tree: Tree, staying: readonly ListEntry[], coming: readonly ListEntry[]): ListEntry[] {
  const last = new Map<unknown, number>()
  const lastOf = (root: ListEntry) => last.get(root[tree.connected]) ?? 0
  for (const root of staying) last.set(root[tree.connected], Math.max(lastOf(root), root[tree.sortOrder] ?? 0))
  return coming.map(root => {
    if (typeof root[tree.sortOrder] === 'number') return root
    last.set(root[tree.connected], lastOf(root) + 1)
    return { ...root, [tree.sortOrder]: lastOf(root) }
  })
}

function placeRoot(step: EntryStep, tree: Tree, root: ListEntry, values: EntryValues): ListEntry {
  if (hasValues(root, values)) return root
  const placed = writeEntry(step, root, values)
  settleBelow(step, tree, placed)
  return placed
}

function numberRoots(step: EntryStep, tree: Tree, roots: ListEntry[]): void {
  let previous: ListEntry | undefined
  for (const [index, root] of roots.sort(compareRoots(tree)).entries()) {
    previous = placeRoot(step, tree, root, valuesOfRoot(tree, root, index + 1, previous))
  }
}

/** Places a few among many that stay as they are. False where all have to be numbered for that. */
function placeBetween(step: EntryStep, tree: Tree, staying: readonly ListEntry[], coming: readonly ListEntry[]): boolean {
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
  if (segments.some(segment => segment.length > longestSegment)) return false
  for (const [place, root] of inOrder.entries()) placeRoot(step, tree, root, { ...valuesOfRoot(tree, root, 0, undefined), [tree.path]: segments[place] })
  return true
}

/** The first and the last path before, between and behind those that come. Undefined where somebody has none. */
function measureGaps(tree: Tree, staying: readonly ListEntry[], inOrder: readonly ListEntry[]) {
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

/** Works out a list's tree from what its entries refer to: for a field that is new, or that shows its places from now on. */
export function evaluateSubentryPathsForList(step: EntryStep, listId: number): void {
  const { tree } = readRules(step, listId)
  if (!tree) return
  const live = new Map<string, ListEntry>()
  for (const entry of step.entries(listId)?.values() ?? []) if (!entry.deprecated_at) live.set(entry.uuid, entry)
  evaluateSubentryPathsForElement({
    listElement: tree.element,
    listEntriesByUuid: live,
    markListEntryAsUpdated: entry => writeEntry(step, entry),
    topLevelOrderWasAffected: true,
  })
}

/** Entries that are older than the field have no place in its tree before the first of them moves. */
export function numberAtFirst(step: EntryStep, tree: Tree, entry: ListEntry): void {
  if (!entry[tree.path] && !entry.deprecated_at) evaluateSubentryPathsForList(step, tree.listId)
}

/** Entries that lose their parent stand at the top from now on, unconnected and behind the others. */
export function makeRoots(step: EntryStep, tree: Tree, entries: readonly ListEntry[]): void {
  const values: EntryValues = {}
  values[tree.parents] = []
  values[tree.path] = values[tree.sortOrder] = null
  values[tree.connected] = false
  for (const entry of entries) writeEntry(step, entry, values)
}

/** After an entry names other children than before: those that came leave their former parents, those that went become roots. */
export function adoptChildren(step: EntryStep, tree: Tree, before: ListEntry | undefined, entry: ListEntry): void {
  const old = before?.[tree.references] ?? []
  const held = entry[tree.references] ?? []
  const came = held.filter(uuid => !old.includes(uuid)).map(uuid => getEntry(step, tree.listId, uuid))
  const went = old.filter(uuid => !held.includes(uuid))
  if (came.some(({ uuid }) => uuid === entry.uuid || entry[tree.parents]?.includes(uuid))) throw makeHierarchyError()

  const parents = removeFromParents(step, tree, came)
  makeRoots(step, tree, findEntries(step, tree.listId, went))
  settleBelowAll(step, tree, [entry.uuid, ...parents])
  if (went.length || came.some(child => !child[tree.parents]?.length)) settleRoots(step, tree, went)
}
