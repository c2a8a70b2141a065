/** A mind map of the former kind is a drawing whose nodes name entries. Here it becomes the tree of these entries. */
import type { ListElement } from '#contract/lists'
import type { EntryStep } from '#shared/entries/data'
import { makeRoots, settleRoots } from '#shared/entries/roots'
import { findEntries, findEntry, getEntry, readRules, type Tree, toValue, uuidsOf } from '#shared/entries/rules'
import { evaluateSubentryPathsForList, removeFromParents, settleBelowAll } from '#shared/entries/tree'
import { updateEntry } from '#shared/entries/update'

interface MapNode {
  id?: string
  children?: readonly MapNode[]
}
interface MindmapData {
  mindmapDocument?: { mindmap?: { root?: MapNode } }
  nodeIdToEntryUuidMap?: Readonly<Record<string, string>>
}
interface Branch {
  uuid: string
  children: Branch[]
}

/** What hangs on a node without a live entry moves up. An entry that two nodes name stays at the first. */
function readBranches(step: EntryStep, { listId, elementData }: ListElement): Branch[] {
  const { mindmapDocument, nodeIdToEntryUuidMap } = (elementData?.mindmapData ?? {}) as MindmapData
  const placed = new Set<string>()
  const read = (node: MapNode | undefined): Branch[] => {
    const entry = findEntry(step, listId, nodeIdToEntryUuidMap?.[node?.id ?? ''])
    const uuid = entry && !entry.deprecated_at && !placed.has(entry.uuid) ? entry.uuid : undefined
    if (uuid) placed.add(uuid)
    const children = Array.isArray(node?.children) ? node.children.flatMap(read) : []
    return uuid ? [{ uuid, children }] : children
  }
  return read(mindmapDocument?.mindmap?.root)
}

/** Subentries that the map knows nothing of stay where they are. */
export function growTreeFromMap(step: EntryStep, hierarchy: ListElement): void {
  const { listId } = hierarchy
  const tree = readRules(step, listId).tree as Tree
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
}
