/** A mind map of the former kind is a drawing whose nodes name entries. Here it becomes the tree of these entries. */
import type { ListElement } from '#contract/lists'
import type { EntryStep } from '#shared/entries/data'
import { makeRoots, settleRoots } from '#shared/entries/roots'
import { findEntries, findEntry, getEntry, readRules, type SubentryTree, toValue, uuidsOf } from '#shared/entries/rules'
import { evaluateSubentryPathsForList, removeFromParents, settleBelowAll } from '#shared/entries/tree'
import { updateEntry } from '#shared/entries/update'
import { TavrikError } from '#shared/errors/errors'
import { type FormerNode, isFormerMap } from '#shared/views/former-map'
import type { NodeOffset } from '#shared/views/map-nodes'

interface Branch {
  uuid: string
  /** From the entry that it hangs on. Where the drawing says nothing the map finds a place itself. */
  offset: NodeOffset | undefined
  color: string | undefined
  children: Branch[]
}
/** What the new map takes over of the drawing. */
export interface MapPlaces {
  nodePositions: Record<string, NodeOffset>
  branchColors: Record<string, string>
}

const add = (one: NodeOffset | undefined, other: NodeOffset | undefined) =>
  one && other && { x: one.x + other.x, y: one.y + other.y }

/** What hangs on a node without a live entry moves up. An entry that two nodes name stays at the first. */
function readBranches(step: EntryStep, { listId, elementData }: ListElement): Branch[] {
  const map: unknown = elementData?.mindmapData ?? {}
  if (!isFormerMap(map)) throw new TavrikError('NOT_ELIGIBLE', 'This mind map can not be read')
  const placed = new Set<string>()
  const read = (node: FormerNode, from: NodeOffset | undefined): Branch[] => {
    const entry = findEntry(step, listId, map.nodeIdToEntryUuidMap?.[node.id])
    const uuid = entry && !entry.deprecated_at && !placed.has(entry.uuid) ? entry.uuid : undefined
    if (uuid) placed.add(uuid)
    const offset = add(from, node.offset ?? undefined)
    const children = (node.children ?? []).flatMap(child => read(child, uuid ? { x: 0, y: 0 } : offset))
    return uuid ? [{ uuid, offset, color: node.branchColor, children }] : children
  }
  const root = map.mindmapDocument?.mindmap?.root
  return root ? read({ ...root, offset: { x: 0, y: 0 } }, { x: 0, y: 0 }) : []
}

/** In pixels: from the corner of the box for the list to that of the node below it. */
const belowList = 100

function findPlaces(branches: readonly Branch[]): MapPlaces {
  const places: MapPlaces = { nodePositions: {}, branchColors: {} }
  const note = ({ uuid, offset, children }: Branch) => {
    if (offset) places.nodePositions[uuid] = offset
    children.forEach(note)
  }
  branches.forEach(note)
  for (const branch of branches) {
    const { uuid, offset, color = branch.children[0]?.color } = branch
    if (color) places.branchColors[uuid] = color
    // The list has its own box in the middle now: what stood there comes right below it, with all on both of its sides.
    if (offset?.x === 0 && offset.y === 0) places.nodePositions[uuid] = { x: 0, y: belowList }
  }
  return places
}

/** Subentries that the map knows nothing of stay where they are. */
export function growTreeFromMap(step: EntryStep, hierarchy: ListElement): MapPlaces {
  const { listId } = hierarchy
  const tree = readRules(step, listId).tree as SubentryTree
  const branches = readBranches(step, hierarchy)
  evaluateSubentryPathsForList(step, listId)

  // From the top down, so that no entry comes below itself on the way.
  const children = findEntries(step, listId, uuidsOf(branches)).filter(entry => entry[tree.parents]?.length)
  const parents = removeFromParents(step, tree, children)
  makeRoots(step, tree, findEntries(step, listId, uuidsOf(children)))
  settleBelowAll(step, tree, parents)
  settleRoots(step, tree, uuidsOf(children))
  for (const [place, { uuid }] of branches.entries()) {
    updateEntry(step, {
      listId,
      uuid,
      values: { ...toValue(tree.connected, true), ...toValue(tree.sortOrder, place + 1) },
    })
  }

  const grow = ({ uuid, children }: Branch) => {
    const others = getEntry(step, listId, uuid)[tree.references] ?? []
    if (children.length)
      updateEntry(step, {
        listId,
        uuid,
        values: toValue(tree.references, [...new Set([...uuidsOf(children), ...others])]),
      })
    children.forEach(grow)
  }
  branches.forEach(grow)
  return findPlaces(branches)
}
