/** The keys of the mind map: they follow where nodes stand, not their order in the list. */
import { minBy, sortBy, throttle } from 'es-toolkit'
import { peek, type Scope, tavrikIsOnMobile } from '#client/core'
import type { ListViewContext } from '#client/lists'
import { type ShortcutAction, TavrikShortcutLogic } from '#client/ui'
import type { NodeOffset, NodeOffsets } from '#shared/views/map-nodes'
import { addPoints, type MapNode, type MapNodes, usualOffset } from '../map/scene'
import type { Mindmap } from './mindmap-controller'

type Direction = 'left' | 'right' | 'up' | 'down'

interface Selecting {
  nodes: MapNodes
  offsets: NodeOffsets
  /** The one that was selected last. */
  pivot: string | undefined
  direction: Direction
}

/** Decides which node an arrow leads to. Reads no observable. */
export function findNext({ nodes, offsets, pivot, direction }: Selecting): MapNode | undefined {
  const offsetOf = ({ id }: MapNode): NodeOffset => offsets[id] ?? usualOffset
  const y = (node: MapNode) => offsetOf(node).y
  const sideOf = (node: MapNode) => Math.sign(offsetOf(node).x)
  const top = [...nodes.values()].filter(({ path }) => !path.length)
  if (pivot === undefined) {
    const isRight = (node: MapNode) => (sideOf(node) > 0 ? 1 : 0)
    const [first] = sortBy(top, [
      node => (direction === 'left' ? isRight(node) : -isRight(node)),
      node => (direction === 'down' ? -y(node) : y(node)),
    ])
    return first
  }
  const node = nodes.get(pivot)
  if (!node) return undefined
  const parent = node.parentId === undefined ? undefined : nodes.get(node.parentId)
  if (direction === 'up' || direction === 'down') {
    const siblings = node.path.length
      ? (parent?.children ?? []).flatMap(id => nodes.get(id) ?? [])
      : top.filter(each => sideOf(each) === sideOf(node))
    const ordered = sortBy(siblings, [each => (direction === 'up' ? y(each) : -y(each))])
    return ordered[ordered.findIndex(({ id }) => id === pivot) - 1]
  }
  const outwards: Direction = sideOf(node) > 0 ? 'right' : 'left'
  if (direction === outwards)
    return minBy(
      node.children.flatMap(id => nodes.get(id) ?? []),
      y,
    )
  if (node.path.length) return parent
  return minBy(
    top.filter(each => sideOf(each) !== sideOf(node)),
    y,
  )
}

/** In milliseconds. */
const [scrollPause, savePause] = [500, 600]

export function listenForMindmapKeys(scope: Scope, mindmap: Mindmap, context: ListViewContext): void {
  if (tavrikIsOnMobile) return
  const { selection, rights, commands, list$ } = context
  const { nodes$, offsets$, scene, surface, growth, positions, isMatch$ } = mindmap
  const selected = scope.service('CollectionServiceSelectedEntries')
  const { globals } = scope.service('TavrikRouter')
  const listId = peek(list$).id as number

  const uuids = () => selected.getSelectedListEntryUuids({ listId })
  const findOnly = () => {
    const [uuid, ...others] = selection.areAllSelected() ? [] : uuids()
    return uuid === undefined || others.length ? undefined : peek(nodes$).get(uuid)
  }
  function scrollTo(id: string, duration = 200): void {
    const box = scene.boxOf(id)
    if (box) void surface.glideTo({ x: box.x + box.width / 2, y: box.y + box.height / 2 }, duration)
  }

  function select(direction: Direction, isExtending: boolean): void {
    const next = findNext({ nodes: peek(nodes$), offsets: peek(offsets$), pivot: uuids().at(-1), direction })
    if (!next) return
    if (isExtending) {
      // The newest of them is where the next step begins.
      selection.select([...uuids().filter(uuid => uuid !== next.id), next.id])
    } else {
      selection.select([next.id])
      if (globals.current.name?.includes('entry')) commands.openEntry?.(next.entry)
    }
    scrollTo(next.id)
  }

  // ---- Moving by keys: shown at once, saved when the keys rest.
  const scrollAlong = throttle((id: string) => scope.isEnded || scrollTo(id), scrollPause)
  scope.own(scrollAlong.cancel)
  let [stopWaiting, isWaiting] = [() => {}, false]
  function saveMoved(): void {
    stopWaiting()
    isWaiting = false
    const moved = positions.getShown()
    mindmap.settle(positions.save(moved))
    positions.show({})
  }
  scope.own(() => isWaiting && saveMoved())
  function move(id: string, by: NodeOffset): void {
    const offset = peek(offsets$)[id]
    if (!offset || !peek(mindmap.canDrag$)) return
    positions.show({ ...positions.getShown(), [id]: addPoints(offset, by) })
    scrollAlong(id)
    stopWaiting()
    isWaiting = true
    stopWaiting = scope.after(savePause, saveMoved)
  }

  /** Buttons and menus beside the map keep their keys, and Tab leads on where there is nothing to add to. */
  const isElsewhere = ({ target }: KeyboardEvent) => {
    const element = target as Element
    return element !== document.body && !surface.getElement()?.contains(element)
  }

  function obey(action: ShortcutAction<'mindmapViewScope'>): void {
    const only = findOnly()
    if (action.type === 'SELECT') select(action.direction, action.extend)
    if (action.type === 'SELECT_ALL')
      selection.select([...peek(nodes$).values()].flatMap(({ id, entry }) => (peek(isMatch$)(entry) ? id : [])))
    if (action.type === 'ZOOM' && action.zoom === 'in') surface.zoomIn()
    if (action.type === 'ZOOM' && action.zoom === 'out') surface.zoomOut()
    if (action.type === 'DELETE_NODE') {
      const entries = uuids().flatMap(uuid => mindmap.all.find(uuid) ?? [])
      if (entries.length && peek(rights.canArchive$)) mindmap.settle(commands.archive(entries))
    }
    if (!only) return
    if (action.type === 'ADD_NODE') growth.start(only.id, action.asSibling ? 'Sibling' : 'Tab')
    if (action.type === 'MOVE_NODE')
      move(only.id, { x: action.directionX * action.amount, y: action.directionY * action.amount })
    if (action.type === 'FOLD') mindmap.setFolded(only.id, action.direction === -1)
  }
  TavrikShortcutLogic(scope, {
    accessId: 'mindmap',
    getScopeName: () => 'mindmapViewScope',
    onShortcut(action, event) {
      if (action.type === 'DEFAULT') return
      const isTab = action.type === 'ADD_NODE' && event.key === 'Tab'
      if ((isTab && (!findOnly() || !peek(rights.canCreate$))) || (isElsewhere(event) && action.type !== 'SELECT_ALL'))
        return
      event.preventDefault()
      obey(action)
    },
  }).requestExclusiveKeyAccess()
}
