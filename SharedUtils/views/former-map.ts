/**
 * A mind map of the former kind, as it is stored in a field: a drawing of nodes, and which entry each of them shows.
 *
 * An edit is a function from one map to the next. Done twice it does what it does once, and where its node is gone it does
 * nothing: so an edit that is under way can be shown on top of whatever others have made of the map meanwhile.
 */
import { isEqual, isPlainObject } from 'es-toolkit'
import { isBranchColor, isNodeOffset, type NodeOffset } from './map-nodes'

export interface FormerNode {
  id: string
  /** Of the parent's branch, or its own where it hangs on the root. */
  branchColor?: string
  /** From the parent's corner, in pixels at full size. Of the root it is nothing. */
  offset?: NodeOffset
  foldChildren?: boolean
  children?: readonly FormerNode[]
  /** Captions and fonts of older programs. The entries hold the names. */
  text?: unknown
}
export interface FormerDocument {
  id?: string
  mindmap?: { root?: FormerNode }
  /** How large the ground is. */
  dimensions?: NodeOffset
  dates?: unknown
  autosave?: boolean
}
export interface FormerMap {
  mindmapDocument?: FormerDocument
  nodeIdToEntryUuidMap?: Readonly<Record<string, string>>
}

/** So many levels fit into a request, and so many nodes into a map that can still be drawn. */
export const [maxNodeDepth, maxNodes] = [25, 20_000]
const usualArea: NodeOffset = { x: 4000, y: 2000 }

/** Ids stand in attributes of the page. */
const isNodeId = (id: unknown): id is string => typeof id === 'string' && /^[\w-]{1,100}$/.test(id) && !(id in {})
const isOr = (isValue: (value: unknown) => boolean, value: unknown) =>
  value === undefined || value === null || isValue(value)

/** Whether it can be read as a map, and drawn without harm. */
export function isFormerMap(given: unknown): given is FormerMap {
  if (!isPlainObject(given)) return false
  const { mindmapDocument, nodeIdToEntryUuidMap } = given as FormerMap
  const areLinks = (links: unknown) =>
    isPlainObject(links) &&
    Object.entries(links as object).every(
      ([id, uuid]) => isNodeId(id) && typeof uuid === 'string' && uuid.length <= 100,
    )
  return isOr(areLinks, nodeIdToEntryUuidMap) && isOr(isDocument, mindmapDocument)
}
function isDocument(given: unknown): boolean {
  if (!isPlainObject(given)) return false
  const { mindmap, dimensions } = given as FormerDocument
  return isOr(isNodeOffset, dimensions) && isOr(isPlainObject, mindmap) && isOr(isTree, mindmap?.root)
}
function isTree(root: unknown): boolean {
  const ids = new Set<string>()
  const waiting: [unknown, number][] = [[root, 0]]
  for (let next = waiting.pop(); next; next = waiting.pop()) {
    const [given, depth] = next
    if (!isPlainObject(given) || depth > maxNodeDepth || ids.size >= maxNodes) return false
    const { id, branchColor, offset, children } = given as unknown as FormerNode
    const isSound = isNodeId(id) && !ids.has(id) && isOr(isBranchColor, branchColor) && isOr(isNodeOffset, offset)
    if (!isSound || !isOr(Array.isArray, children)) return false
    ids.add(id)
    for (const child of children ?? []) waiting.push([child, depth + 1])
  }
  return true
}

// ---- Reading

export interface PlacedNode extends FormerNode {
  /** All that lie above it, the root first. */
  path: readonly string[]
}
/** The root comes first, and parents come before their children. */
export function listNodes(map: FormerMap | null): PlacedNode[] {
  const nodes: PlacedNode[] = []
  const read = (node: FormerNode, path: readonly string[]) => {
    nodes.push({ ...node, path })
    for (const child of node.children ?? []) read(child, [...path, node.id])
  }
  const root = map?.mindmapDocument?.mindmap?.root
  if (root) read(root, [])
  return nodes
}
export const areaOf = (map: FormerMap | null): NodeOffset => map?.mindmapDocument?.dimensions ?? usualArea

// ---- Edits

export type MapEdit = (map: FormerMap) => FormerMap

/** Changes the root and what hangs on it. */
const editRoot =
  (change: (root: FormerNode) => FormerNode): MapEdit =>
  map => {
    const root = map.mindmapDocument?.mindmap?.root
    if (!root) return map
    const mindmap = { ...map.mindmapDocument?.mindmap, root: change(root) }
    return { ...map, mindmapDocument: { ...map.mindmapDocument, mindmap } }
  }

/** What does not change stays the same object. */
function mapNodes(node: FormerNode, change: (node: FormerNode) => FormerNode | undefined): FormerNode {
  const children = (node.children ?? []).flatMap(child => {
    const changed = change(child)
    return changed ? mapNodes(changed, change) : []
  })
  const isSame =
    children.length === (node.children ?? []).length && children.every((each, at) => each === node.children?.[at])
  return isSame ? node : { ...node, children }
}
const changeNode = (id: string, change: (node: FormerNode) => FormerNode): MapEdit =>
  editRoot(root => (root.id === id ? change(root) : mapNodes(root, node => (node.id === id ? change(node) : node))))

/** A map begins with its root. */
export const begin =
  (document: { id: string; root: FormerNode; entryUuid: string }): MapEdit =>
  map => {
    if (map.mindmapDocument?.mindmap?.root) return map
    return {
      mindmapDocument: { id: document.id, mindmap: { root: document.root }, dimensions: usualArea, autosave: false },
      nodeIdToEntryUuidMap: { ...map.nodeIdToEntryUuidMap, [document.root.id]: document.entryUuid },
    }
  }

export const addNode =
  (parent: string, node: FormerNode, entryUuid: string): MapEdit =>
  map => {
    if (listNodes(map).some(({ id }) => id === node.id)) return map
    const grown = changeNode(parent, above => ({
      ...above,
      foldChildren: false,
      children: [...(above.children ?? []), node],
    }))(map)
    return grown === map
      ? map
      : { ...grown, nodeIdToEntryUuidMap: { ...map.nodeIdToEntryUuidMap, [node.id]: entryUuid } }
  }

/** With all that hangs on it. The entries stay, and are no longer on the map. */
export const removeNode =
  (id: string): MapEdit =>
  map => {
    const left = editRoot(root => mapNodes(root, node => (node.id === id ? undefined : node)))(map)
    const ids = new Set(listNodes(left).map(node => node.id))
    const links = Object.entries(map.nodeIdToEntryUuidMap ?? {}).filter(([node]) => ids.has(node))
    return { ...left, nodeIdToEntryUuidMap: Object.fromEntries(links) }
  }

export const moveNodes =
  (offsets: Readonly<Record<string, NodeOffset>>, area?: NodeOffset): MapEdit =>
  map => {
    const moved = editRoot(root =>
      mapNodes(root, node => (offsets[node.id] ? { ...node, offset: offsets[node.id] as NodeOffset } : node)),
    )(map)
    return area ? { ...moved, mindmapDocument: { ...moved.mindmapDocument, dimensions: area } } : moved
  }

/** Its branch takes the colour of the new parent, and turns around with it. It comes last there. */
export const hangNode =
  (id: string, parent: string, offset: NodeOffset, branchColor: string): MapEdit =>
  map => {
    const nodes = listNodes(map)
    const node = nodes.find(each => each.id === id)
    const above = nodes.find(each => each.id === parent)
    if (!node || !above || above.id === id || above.path.includes(id)) return map
    const hangsThere = node.path.at(-1) === parent && isEqual(node.offset, offset) && node.branchColor === branchColor
    if (hangsThere) return map
    const isTurned = (node.offset?.x ?? 0) * offset.x < 0
    const turn = (each: FormerNode): FormerNode =>
      isTurned && each.offset ? { ...each, offset: { x: -each.offset.x, y: each.offset.y } } : each
    const paint = (each: FormerNode): FormerNode => ({
      ...each,
      branchColor,
      children: (each.children ?? []).map(child => paint(turn(child))),
    })
    const { path: _, ...given } = node
    const taken = editRoot(root => mapNodes(root, each => (each.id === id ? undefined : each)))(map)
    return changeNode(parent, each => ({ ...each, children: [...(each.children ?? []), { ...paint(given), offset }] }))(
      taken,
    )
  }

export const foldNode = (id: string, foldChildren: boolean): MapEdit =>
  changeNode(id, node => ({ ...node, foldChildren }))

/**
 * A ground that a node has left grows on all sides, four times as far as the node went, and keeps its proportions.
 * `boxes`: of the outermost nodes, from the root's corner.
 */
export function growArea(
  area: NodeOffset,
  boxes: readonly { x: number; y: number; width: number; height: number }[],
): NodeOffset | undefined {
  let [across, down] = [0, 0]
  for (const { x, y, width, height } of boxes) {
    across = Math.max(across, x + width - area.x / 2, -x - area.x / 2)
    down = Math.max(down, y + height - area.y / 2, -y - area.y / 2)
  }
  const ratio = area.x / area.y
  if (across > 0) return { x: area.x + 4 * across, y: area.y + (4 * across) / ratio }
  return down > 0 ? { x: area.x + 4 * down * ratio, y: area.y + 4 * down } : undefined
}
