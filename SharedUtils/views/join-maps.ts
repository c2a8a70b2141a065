/**
 * Two people have drawn on the same former mind map at once: each keeps what they did, node by node. What one of them has
 * taken off stays off, and nothing hangs below itself.
 */
import { groupBy, isEqual, pickBy } from 'es-toolkit'
import { type Based, baseOf } from '#contract/base'
import { noteLeftAlone } from '../utils/left-alone'
import { mergeValue } from '../utils/merge'
import { type FormerMap, type FormerNode, isFormerMap, listNodes } from './former-map'

/** With its parent, and without what hangs on it. */
type FlatNode = Readonly<Record<string, unknown>> & { id: string; parent: string | undefined }
/**
 * With the parent as a plain field, hanging a node elsewhere is a change like that of its colour,
 * and does not touch the nodes below it.
 */
const flatten = (map: FormerMap): ReadonlyMap<string, FlatNode> =>
  new Map(listNodes(map).map(({ path, children: _, ...node }) => [node.id, { ...node, parent: path.at(-1) }]))

/**
 * Only fields that differ between `before` and `after` are merged, also those that one of them
 * lacks. The others stay as stored.
 */
function joinNode([before, held, after]: readonly [FlatNode, FlatNode, FlatNode], isUndo: boolean): FlatNode {
  const names = Object.keys({ ...before, ...after }).filter(name => !isEqual(before[name], after[name]))
  const changed = names.map(name => [name, mergeValue([before[name], held[name], after[name]], isUndo)])
  return { ...held, ...Object.fromEntries(changed) }
}

function joinNodes([was, is, ours]: readonly ReadonlyMap<string, FlatNode>[], isUndo: boolean): Map<string, FlatNode> {
  const joined = new Map(is)
  // Goes up through `joined`, not `is`, so that moves already taken over in this run count too.
  const hangsBelow = (id: string | undefined, above: string): boolean =>
    id !== undefined && (id === above || hangsBelow(joined.get(id)?.parent, above))
  // Also when something new hangs on it: undoing the adding of d leaves d there if somebody has
  // since added a node below it.
  const isOthers = (id: string) =>
    !isEqual(was?.get(id), is?.get(id)) || [...joined.values()].some(each => each.parent === id && !was?.has(each.id))
  for (const id of new Set([...(was?.keys() ?? []), ...(ours?.keys() ?? [])])) {
    const [before, held, after] = [was?.get(id), joined.get(id), ours?.get(id)]
    if (isEqual(before, after)) continue
    if (!after) {
      // Nodes below a removed one may stay in `joined`. They are dropped later, as `build` does
      // not reach them from the root.
      if (!isUndo || !isOthers(id)) joined.delete(id)
    } else if (!before) {
      if (!held) joined.set(id, after)
    } else if (held) {
      const node = joinNode([before, held, after], isUndo)
      // If a is to hang below b while b is stored below a, a stays as it is stored, with its old
      // offset and colour too. Otherwise both would lose their way to the root.
      const canHang = node.parent === held.parent || (joined.has(node.parent ?? '') && !hangsBelow(node.parent, id))
      joined.set(id, canHang ? node : held)
    }
  }
  return joined
}

const rootOf = (map: FormerMap) => map.mindmapDocument?.mindmap?.root

function joinMaps(versions: readonly unknown[], isUndo: boolean): unknown {
  const [, stored, written] = versions
  // A version that is no map, such as null, drops out here. `ours` is then undefined, and the maps
  // are not joined node by node.
  const maps = versions.filter(isFormerMap)
  const [began, held, ours] = maps
  const root = held && rootOf(held)
  // One of them began the map anew, or took it away.
  if (!root || !began || !ours || !maps.every(map => rootOf(map)?.id === root.id)) return isUndo ? stored : written
  // The root has no parent and is found under the empty name, which no node id can be. Groups
  // follow the order of `joined`: stored nodes first, added ones behind.
  const byParent = groupBy([...joinNodes(maps.map(flatten), isUndo).values()], ({ parent }) => parent ?? '')
  const links: Record<string, string> = { ...ours.nodeIdToEntryUuidMap, ...held.nodeIdToEntryUuidMap }
  const ids = new Set<string>()
  // Fills `ids` on its way, so it has to run before the links are picked by them.
  function build({ parent: _, ...node }: FlatNode): FormerNode {
    ids.add(node.id)
    const children = byParent[node.id]?.map(build)
    return children ? { ...node, children } : node
  }
  const sizes = maps.map(({ mindmapDocument }) => mindmapDocument?.dimensions) as [unknown, unknown, unknown]
  const dimensions = mergeValue(sizes, isUndo) as { x: number; y: number } | undefined
  return {
    ...held,
    mindmapDocument: {
      ...held.mindmapDocument,
      ...(dimensions && { dimensions }),
      mindmap: { ...held.mindmapDocument?.mindmap, root: build(byParent['']?.[0] as FlatNode) },
    },
    nodeIdToEntryUuidMap: pickBy(links, (_, id) => ids.has(id)),
  }
}

interface MapChange extends Based {
  mindmapData: object | null
}

/** What an edit, or an undo, makes of the stored map. */
export function changeFormerMap(stored: unknown, change: MapChange): object | null {
  const { values, undoes } = baseOf<Partial<MapChange>>(change)
  // Without a base there is nothing to compare with, and the given map replaces the stored one.
  if (values?.mindmapData === undefined) return change.mindmapData
  const versions = [values.mindmapData, stored ?? null, change.mindmapData] as const
  const merge = (isUndo: boolean) => mergeValue(versions, isUndo, joinMaps) as object | null
  const merged = merge(undoes !== undefined)
  // Maps are compared node by node, without regard to the order of siblings, the links or the size
  // of the ground.
  const isSame = (...maps: unknown[]) =>
    isEqual(...(maps.map(map => (isFormerMap(map) ? flatten(map) : map)) as [unknown, unknown]))
  // The same merge as a plain edit shows what the undo would have done without regard for others.
  // If the nodes differ, something was left to them.
  if (undoes && !isSame(merged, merge(false))) noteLeftAlone()
  return merged
}
