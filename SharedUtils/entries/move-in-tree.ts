/** Moves an entry, with all that lies below it, to another place in the tree. */
import { baseOf } from '#contract/base'
import type { ActionObject, AllId, PayloadOf } from '#contract/define'
import type { EntryValues, ListEntry } from '#contract/entries'
import { hasAllId } from '#contract/lists'
import { TavrikError } from '../errors/errors'
import { noteLeftAlone } from '../utils/left-alone'
import { hasLeftPlace, type Neighbours } from '../utils/row'
import type { EntryData, EntryStep } from './data'
import { findRoots, settleRoots, settleRootsWithout } from './roots'
import { findEntries, findEntry, getEntry, readRules, type SubentryTree, toValue, writeEntry } from './rules'
import { makeOrderBehind, type SortableRow } from './sort-order'
import { compareRoots, makeHierarchyError } from './subentry-paths'
import { addChildren, findParent, numberAtFirst, removeFromParents, settleBelow, settleBelowAll } from './tree'

/** A place is told as people see it: right behind the entry above, at a depth. */
interface Move extends PayloadOf<'UPDATE_PATH_OF_LIST_ENTRY'> {
  listId: number
  uuid: string
}

function getTree(data: EntryData, { listId, elementAllId }: Move): SubentryTree {
  const { tree } = readRules(data, listId)
  if (!tree || !hasAllId(tree.element, elementAllId))
    throw new TavrikError('LIST_ELEMENT_NOT_FOUND', `ListElement ${elementAllId} could not be found.`)
  return tree
}

function findByAllId(data: EntryData, listId: number, allId: AllId): ListEntry | undefined {
  const entries = data.entries(listId)
  return entries?.get(String(allId)) ?? [...(entries?.values() ?? [])].find(entry => hasAllId(entry, allId))
}

/**
 * The entry above only says where, so one that somebody has archived or deleted meanwhile refuses no move: the nearest one
 * that is left above it takes its place. Nothing comes deeper than it stood.
 */
function findPlace(data: EntryData, tree: SubentryTree, move: Move): { anchor: ListEntry | undefined; depth: number } {
  const { beforeAnchorAllId, anchorParents = [], uuid, targetDepth: depth } = move
  if (beforeAnchorAllId == null) return { anchor: undefined, depth }
  const anchor = findByAllId(data, tree.listId, beforeAnchorAllId)
  if (anchor && !anchor.deprecated_at) return { anchor, depth }
  const isLeft = (entry: ListEntry) => !entry.deprecated_at && entry.uuid !== uuid
  const parents = findEntries(data, tree.listId, anchor?.[tree.parents] ?? (anchorParents as string[]))
  const parent = parents.findLast(isLeft)
  if (!parent) return { anchor: anchor && findRootAbove(data, tree, anchor, isLeft), depth: 0 }
  const place = parent.uuid === anchor?.[tree.parents]?.at(-1) ? Number(anchor[tree.path]?.split('.').at(-1)) - 1 : 0
  const before = findEntries(data, tree.listId, (parent[tree.references] ?? []).slice(0, place)).findLast(isLeft)
  return { anchor: before ?? parent, depth: Math.min(depth, (parent[tree.parents]?.length ?? 0) + 1) }
}

/** Says where the entry above stands, in case that it is gone by the time that the move arrives. */
export function withPlaceOfAnchor<Given extends Omit<Move, 'listId' | 'uuid'>>(
  data: EntryData,
  listId: number,
  given: Given,
): Given {
  const { tree } = readRules(data, listId)
  const anchor = given.beforeAnchorAllId == null ? undefined : findByAllId(data, listId, given.beforeAnchorAllId)
  const anchorParents = tree && anchor?.[tree.parents]
  return anchorParents?.length ? { ...given, anchorParents } : given
}

function findRootAbove(
  data: EntryData,
  tree: SubentryTree,
  entry: ListEntry,
  isMeant: (root: ListEntry) => unknown = () => true,
): ListEntry | undefined {
  const compare = compareRoots(tree)
  const before = [...findRoots(data, tree)].filter(
    root => root[tree.connected] === entry[tree.connected] && compare(root, entry) < 0 && isMeant(root),
  )
  return minOf(before, (root, other) => compare(other, root))
}

/** `above`: from the top down to the entry above. */
function findTarget(data: EntryData, tree: SubentryTree, move: Move) {
  const { anchor, depth: targetDepth } = findPlace(data, tree, move)
  const above = anchor ? [...(anchor[tree.parents] ?? []), anchor.uuid] : []
  const parentUuid = targetDepth > 0 ? above[Math.min(targetDepth, above.length) - 1] : undefined
  return { above, targetDepth, parent: findEntry(data, tree.listId, parentUuid) }
}

const parentOf = (tree: SubentryTree, entry: ListEntry): string | null => entry[tree.parents]?.at(-1) ?? null

/** How siblings stand. */
function compareSiblings(data: EntryData, tree: SubentryTree, entry: ListEntry) {
  const siblings = findParent(data, tree, entry)?.[tree.references]
  return siblings
    ? (one: ListEntry, other: ListEntry) => siblings.indexOf(one.uuid) - siblings.indexOf(other.uuid)
    : compareRoots(tree)
}

/** An undo leaves an entry where somebody else has put it since, below another parent or among its siblings. */
function isMovedByOthers(data: EntryData, tree: SubentryTree, entry: ListEntry, move: Move): boolean {
  const { undoes, values } = baseOf<{ parent?: string | null; place?: Neighbours<string> }>(move)
  if (!undoes || !values) return false
  const parent = parentOf(tree, entry)
  if (parent !== (values.parent ?? null)) return true
  const [before, behind] = (values.place ?? []).map(uuid => {
    const sibling = findEntry(data, tree.listId, uuid ?? undefined)
    return sibling && !sibling.deprecated_at && parentOf(tree, sibling) === parent ? sibling : undefined
  })
  return hasLeftPlace(entry, [before, behind], compareSiblings(data, tree, entry))
}

export function moveInTree(step: EntryStep, move: Move): ListEntry {
  const { listId, uuid } = move
  const tree = getTree(step, move)
  const entry = getEntry(step, listId, uuid)
  if (entry.deprecated_at) throw new TavrikError('NOT_FOUND', `ListEntry ${uuid} could not be found.`)
  if (isMovedByOthers(step, tree, entry, move)) {
    if (!isAtTarget(step, tree, entry, move)) noteLeftAlone({ listId, uuid })
    return entry
  }
  numberAtFirst(step, tree, entry)
  const { above, parent, targetDepth } = findTarget(step, tree, move)
  if (parent) moveBelow(step, tree, uuid, parent, above[targetDepth])
  else moveToTop(step, tree, uuid, findEntry(step, listId, above[0]), move.connected)
  return getEntry(step, listId, uuid)
}

/** Right behind a sibling, without one as the first child. */
function moveBelow(
  step: EntryStep,
  tree: SubentryTree,
  uuid: string,
  parent: ListEntry,
  sibling: string | undefined,
): void {
  if (sibling === uuid) return
  if (parent.uuid === uuid || parent[tree.parents]?.includes(uuid)) throw makeHierarchyError()
  const entry = getEntry(step, tree.listId, uuid)
  const left = removeFromParents(step, tree, [entry])
  numberAtFirst(step, tree, parent)
  settleRootsWithout(step, tree, [entry])
  const siblings = getEntry(step, tree.listId, parent.uuid)[tree.references] ?? []
  addChildren(step, tree, parent, [entry], sibling === undefined ? 0 : siblings.indexOf(sibling) + 1)
  settleBelowAll(step, tree, left)
}

/** How far beyond the last root the next one stands. */
const rootStep = 1e-7

/**
 * Right behind another root, without one as the very first. Whether a root is connected says where it stands, so it
 * follows its neighbour.
 */
function moveToTop(
  step: EntryStep,
  tree: SubentryTree,
  uuid: string,
  before: ListEntry | undefined,
  wanted: boolean | null | undefined,
): void {
  if (before?.uuid === uuid) return
  const compare = compareRoots(tree)
  const others = () => [...findRoots(step, tree)].filter(root => root.uuid !== uuid)
  const neighbour = before ?? minOf(others(), compare)
  const connected = (before ? undefined : wanted) ?? neighbour?.[tree.connected] ?? false
  const row: SortableRow = {
    neighbours: () => others().filter(root => root[tree.connected] === connected),
    orderOf: root => root[tree.sortOrder] ?? 0,
    compare,
    write: (root, order) => void writeEntry(step, root, toValue(tree.sortOrder, order)),
    step: rootStep,
  }
  const values: EntryValues = {}
  values[tree.connected] = connected
  values[tree.sortOrder] = makeOrderBehind(row, before)
  values[tree.parents] = []
  const entry = getEntry(step, tree.listId, uuid)
  const left = removeFromParents(step, tree, [entry])
  writeEntry(step, entry, values)
  settleBelowAll(step, tree, left)
  // Its place first, from which follow the places of all that lies below it.
  settleRoots(step, tree, [uuid])
  settleBelow(step, tree, getEntry(step, tree.listId, uuid))
}

const minOf = <T>(values: readonly T[], compare: (value: T, other: T) => number): T | undefined =>
  values.reduce<T | undefined>(
    (least, value) => (least === undefined || compare(value, least) < 0 ? value : least),
    undefined,
  )

export function undoOfMoveInTree(data: EntryData, move: Move): ActionObject<'UPDATE_PATH_OF_LIST_ENTRY'> {
  const { listId, uuid, elementAllId } = move
  const tree = getTree(data, move)
  const entry = getEntry(data, listId, uuid)
  return {
    action: 'UPDATE_PATH_OF_LIST_ENTRY',
    identifiers: { listId, uuid },
    payload: withPlaceOfAnchor(data, listId, {
      elementAllId,
      beforeAnchorAllId: findAbove(data, tree, entry)?.uuid ?? null,
      targetDepth: entry[tree.parents]?.length ?? 0,
      connected: entry[tree.connected],
    }),
  }
}

/** Whether the entry stands where such a move leads. */
function isAtTarget(data: EntryData, tree: SubentryTree, entry: ListEntry, move: Move): boolean {
  const { above, targetDepth, parent } = findTarget(data, tree, move)
  const before = parent ? (above[targetDepth] ?? parent.uuid) : above[0]
  return parentOf(tree, entry) === (parent?.uuid ?? null) && findAbove(data, tree, entry)?.uuid === before
}

/** The same for a move that somebody has made themselves: who has found the entry elsewhere since has moved it. */
export function undoOfOwnMove(data: EntryData, move: Move): ActionObject<'UPDATE_PATH_OF_LIST_ENTRY'> {
  const undo = undoOfMoveInTree(data, move)
  const tree = getTree(data, move)
  const { above, targetDepth, parent } = findTarget(data, tree, move)
  const before = findEntry(data, move.listId, parent ? above[targetDepth] : above[0])
  const place: Neighbours<string> = [before?.uuid ?? null, findNextSibling(data, tree, move, parent, before) ?? null]
  const values = { parent: parent?.uuid ?? null, place }
  return { ...undo, payload: { ...undo.payload, base: { undoes: 'step', values } } }
}

/** The one that will stand right behind it. */
function findNextSibling(
  data: EntryData,
  tree: SubentryTree,
  { uuid, connected }: Move,
  parent: ListEntry | undefined,
  before: ListEntry | undefined,
): string | undefined {
  if (parent) {
    const siblings = (parent[tree.references] ?? []).filter(sibling => sibling !== uuid)
    return siblings[before ? siblings.indexOf(before.uuid) + 1 : 0]
  }
  const compare = compareRoots(tree)
  const others = [...findRoots(data, tree)].filter(root => root.uuid !== uuid)
  // As in `moveToTop`: at the top an entry stands among those that are on the map, or off it, as it will be.
  const neighbour = before ?? minOf(others, compare)
  const isConnected = (before ? undefined : connected) ?? neighbour?.[tree.connected] ?? false
  const behind = others.filter(root => root[tree.connected] === isConnected && (!before || compare(root, before) > 0))
  return minOf(behind, compare)?.uuid
}

/**
 * The sibling before the entry, or its parent where it is the first. Nothing is above the first root that is not
 * connected: it would become connected like the one before it.
 */
function findAbove(data: EntryData, tree: SubentryTree, entry: ListEntry): ListEntry | undefined {
  const parent = findParent(data, tree, entry)
  if (parent) {
    const siblings = parent[tree.references] ?? []
    return findEntries(data, tree.listId, siblings.slice(0, siblings.indexOf(entry.uuid))).at(-1) ?? parent
  }
  return findRootAbove(data, tree, entry)
}
