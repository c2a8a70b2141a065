/** Where a row of the tree goes: under a pointer, by the arrows, or from its menu. Reads no page and no store. */
import { clamp } from 'es-toolkit'
import { isWorkspaceFolder } from '#shared/lists/resource-types'
import { isDocument, keyOf, liesIn, type NavigationTree, type TreeNode } from './nodes'

export interface DropTarget {
  /** Null is the top. */
  parentWorkspaceId: number | null
  /** The one of its own kind that will stand directly before it. */
  beforeAnchorId: number
}
/** As the anchor: before all others. */
export const first = -1
/** In pixels: so far the pointer goes sideways for each level. */
const wayPerLevel = 34

const firstIn = (parent: TreeNode | undefined): DropTarget => ({
  parentWorkspaceId: parent?.id ?? null,
  beforeAnchorId: first,
})
const behind = (anchor: TreeNode): DropTarget => ({
  parentWorkspaceId: anchor.parent?.id ?? null,
  beforeAnchorId: anchor.id,
})
export const parentOf = (tree: NavigationTree, { parentWorkspaceId }: DropTarget) =>
  tree.byKey.get(keyOf('workspace', parentWorkspaceId))

/** Those among which it would stand there, itself included where it does now. */
const peersIn = (tree: NavigationTree, parent: TreeNode | undefined, moved: TreeNode) =>
  (parent?.children ?? tree.top).filter(({ resourceType }) => resourceType === moved.resourceType)

function lastIn(tree: NavigationTree, parent: TreeNode | undefined, moved: TreeNode): DropTarget {
  const last = peersIn(tree, parent, moved).findLast(peer => peer !== moved)
  return last ? behind(last) : firstIn(parent)
}

export function placeOf(tree: NavigationTree, node: TreeNode): DropTarget {
  const peers = peersIn(tree, node.parent, node)
  const before = peers[peers.indexOf(node) - 1]
  return before ? behind(before) : firstIn(node.parent)
}

export const isSameTarget = (one: DropTarget, other: DropTarget) =>
  one.parentWorkspaceId === other.parentWorkspaceId && one.beforeAnchorId === other.beforeAnchorId

/** Folders hold everything, documents other documents, and the top workspaces. Nothing goes into itself. */
function canHold(parent: TreeNode | undefined, moved: TreeNode): boolean {
  if (!parent) return moved.resourceType === 'workspace'
  if (parent.resourceType === 'list' || liesIn(parent, moved)) return false
  return parent === moved.parent || isWorkspaceFolder(parent.resource) || (isDocument(parent) && isDocument(moved))
}

/**
 * `sideways`: how far the pointer has gone since the drag began, in the direction in which people read. `isOnto`: it
 * points at the row itself, so what can hold the dragged workspace takes it in.
 */
export function findDropTarget(
  tree: NavigationTree,
  dragged: TreeNode,
  over: TreeNode | undefined,
  sideways: number,
  isOnto = false,
): DropTarget | null {
  const target =
    dragged.resourceType === 'list' ? ofList(tree, dragged, over) : ofWorkspace(tree, dragged, over, sideways, isOnto)
  return target && canHold(parentOf(tree, target), dragged) ? target : null
}

/** Of a row's height: as close to its edges the pointer means the place above or below it. */
const edgeOfRow = 0.25

/**
 * `height`: how far down the pointer is inside the row under it, from 0 to 1. In the middle it means the row itself.
 * `rows` are those that show, without the dragged one and what lies in it.
 */
export function findDropTargetAt(
  tree: NavigationTree,
  rows: readonly TreeNode[],
  dragged: TreeNode,
  pointer: { row: TreeNode | undefined; height: number; sideways: number },
): DropTarget | null {
  const { row, height, sideways } = pointer
  const isAbove = row !== undefined && rows.includes(row) && height < edgeOfRow
  if (!isAbove) return findDropTarget(tree, dragged, row, sideways, height < 1 - edgeOfRow)
  if (row.resourceType === 'workspace' || dragged.resourceType === 'workspace')
    return findDropTarget(tree, dragged, rows[rows.indexOf(row) - 1], sideways)
  // Above the first list of a workspace stands no other list, but perhaps a workspace.
  const others = peersIn(tree, row.parent, dragged).filter(peer => peer !== dragged)
  const before = others[others.indexOf(row) - 1]
  return before ? behind(before) : firstIn(row.parent)
}

function ofList(tree: NavigationTree, dragged: TreeNode, over: TreeNode | undefined): DropTarget | null {
  if (!over) return null
  if (over.resourceType === 'workspace') return firstIn(over)
  return over === dragged ? placeOf(tree, dragged) : behind(over)
}

function ofWorkspace(
  tree: NavigationTree,
  dragged: TreeNode,
  over: TreeNode | undefined,
  sideways: number,
  isOnto: boolean,
): DropTarget | null {
  if (!over) return firstIn(undefined)
  const isOverHolder =
    over.resourceType === 'workspace' && (isWorkspaceFolder(over.resource) || (isDocument(over) && isDocument(dragged)))
  if (over.resourceType === 'workspace' && !isOverHolder) return null
  const deepest = isOverHolder && over !== dragged ? over.depth + 1 : over.depth
  if (isOnto && deepest > over.depth) return firstIn(over)
  const depth = clamp(dragged.depth + Math.round(sideways / wayPerLevel), 0, deepest)

  if (depth > over.depth) return firstIn(over)
  if (depth === over.depth && over.resourceType === 'list') return lastIn(tree, over.parent, dragged)
  let anchor: TreeNode = over
  while (anchor.parent && anchor.depth > depth) anchor = anchor.parent
  return anchor === dragged ? null : behind(anchor)
}

/** A target, and where its line lies among the rows. */
export interface DropSlot extends DropTarget {
  /** The row above the line; -1 at the very top. */
  after: number
  depth: number
}

/** `rows` are those that show, without the moved one and what lies in it. */
export function slotOf(tree: NavigationTree, rows: readonly TreeNode[], moved: TreeNode, target: DropTarget): DropSlot {
  const parent = parentOf(tree, target)
  const endOf = (node: TreeNode | undefined) => (node ? rows.findLastIndex(row => liesIn(row, node)) : -1)
  const anchor = tree.byKey.get(keyOf(moved.resourceType, target.beforeAnchorId))
  // The first list stands behind the last workspace.
  const before =
    anchor ??
    (moved.resourceType === 'list'
      ? parent?.children.findLast(({ resourceType }) => resourceType === 'workspace')
      : undefined)
  return {
    ...target,
    after: Math.max(endOf(before), parent ? rows.indexOf(parent) : -1),
    depth: parent ? parent.depth + 1 : 0,
  }
}

/** Every place that the arrows can lead to, from top to bottom. A closed workspace has one. */
export function findSlots(tree: NavigationTree, rows: readonly TreeNode[], moved: TreeNode): DropSlot[] {
  const holders = [undefined, ...rows].filter(parent => canHold(parent, moved))
  const anchors = rows.filter(row => row.resourceType === moved.resourceType && holders.includes(row.parent))
  const slots = [...holders.map(firstIn), ...anchors.map(behind)].map(target => slotOf(tree, rows, moved, target))
  return slots.sort((one, other) => one.after - other.after || other.depth - one.depth)
}

/** Up and down keep the level as well as they can. Sideways changes the level, and stays between the same rows. */
export function stepFrom(
  slot: DropSlot,
  slots: readonly DropSlot[],
  { y, forwards }: { y: number; forwards: number },
): DropSlot {
  const ahead = slots.filter(({ after, depth }) =>
    y ? Math.sign(after - slot.after) === y : after === slot.after && Math.sign(depth - slot.depth) === forwards,
  )
  const distance = (name: 'after' | 'depth', one: DropSlot, other: DropSlot) =>
    Math.abs(one[name] - slot[name]) - Math.abs(other[name] - slot[name])
  return ahead.toSorted((one, other) => distance('after', one, other) || distance('depth', one, other))[0] ?? slot
}

/** "Place 2 of 5" */
export function countAt(tree: NavigationTree, moved: TreeNode, target: DropTarget): { place: number; count: number } {
  const others = peersIn(tree, parentOf(tree, target), moved).filter(peer => peer !== moved)
  return { place: others.findIndex(({ id }) => id === target.beforeAnchorId) + 2, count: others.length + 1 }
}

/**
 * One step each way, where there is one: in goes to the end of the workspace above it, out to beside the one around it.
 */
export function findSteps(
  tree: NavigationTree,
  node: TreeNode,
): Record<'up' | 'down' | 'in' | 'out', DropTarget | undefined> {
  const peers = peersIn(tree, node.parent, node)
  const all = node.parent?.children ?? tree.top
  const before = peers[peers.indexOf(node) - 1]
  const next = peers[peers.indexOf(node) + 1]
  const holder = all.slice(0, all.indexOf(node)).findLast(({ resourceType }) => resourceType === 'workspace')
  const { parent } = node
  const outside = parent && (node.resourceType === 'list' ? firstIn(parent.parent) : behind(parent))
  return {
    up: before && placeOf(tree, before),
    down: next && behind(next),
    in: holder && canHold(holder, node) ? lastIn(tree, holder, node) : undefined,
    out: parent && canHold(parent.parent, node) ? outside : undefined,
  }
}
