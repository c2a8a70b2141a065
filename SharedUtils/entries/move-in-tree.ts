/** Moves an entry, with all that lies below it, to another place in the tree. */
import type { ActionObject, AllId, PayloadOf } from '#contract/define'
import { type EntryValues, isSameEntry, type ListEntry } from '#contract/entries'
import { hasAllId } from '#contract/lists'
import { TavrikError } from '../errors/errors'
import { isLeftToOthers } from '../utils/merge'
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
  return entries?.get(String(allId)) ?? [...(entries?.values() ?? [])].find(entry => isSameEntry(entry, allId))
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

export function moveInTree(step: EntryStep, move: Move): ListEntry {
  const { listId, uuid } = move
  const tree = getTree(step, move)
  const entry = getEntry(step, listId, uuid)
  if (entry.deprecated_at) throw new TavrikError('NOT_FOUND', `ListEntry ${uuid} could not be found.`)
  // An undo leaves it where somebody else has put it since.
  if (isLeftToOthers({ parent: entry[tree.parents]?.at(-1) }, move)) return entry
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

/** Whether the entry stands below the parent to which such a move leads. */
export function isBelowTarget(data: EntryData, move: Move): boolean {
  const tree = getTree(data, move)
  const { parent } = findTarget(data, tree, move)
  return (getEntry(data, move.listId, move.uuid)[tree.parents]?.at(-1) ?? undefined) === parent?.uuid
}

/** The same for a move that somebody has made themselves: who has found the entry below another parent since has moved it. */
export function undoOfOwnMove(data: EntryData, move: Move): ActionObject<'UPDATE_PATH_OF_LIST_ENTRY'> {
  const undo = undoOfMoveInTree(data, move)
  const { parent } = findTarget(data, getTree(data, move), move)
  return { ...undo, payload: { ...undo.payload, base: { undoes: 'step', values: { parent: parent?.uuid ?? null } } } }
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
