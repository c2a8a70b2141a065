/** The keys of a mind map. Where an arrow leads is for each kind of map to say. */
import { throttle } from 'es-toolkit'
import { type Point, peek, type Scope, tavrikIsOnMobile } from '#client/core'
import type { ListViewContext } from '#client/lists'
import { type ShortcutAction, TavrikShortcutLogic } from '#client/ui'
import type { MapHost } from './map-host'
import type { MapNode } from './scene'

export type MapDirection = 'left' | 'right' | 'up' | 'down'

export interface MapKeys {
  /** The node beside the one that was selected last, or the first one. */
  findNext(pivot: string | undefined, direction: MapDirection): MapNode | undefined
  isMatch(node: MapNode): boolean
  canMove(): boolean
  /** Shows nodes there; nothing takes that back. */
  move(id: string, by: Point): void
  saveMoves(): void
  fold(id: string, direction: 1 | -1): void
  remove(nodes: readonly MapNode[]): void
}

/** In milliseconds. */
const [scrollPause, savePause] = [500, 600]

export function listenForMapKeys(
  scope: Scope,
  { rights, commands }: ListViewContext,
  { list$, scene, surface, growth, selection }: MapHost,
  keys: MapKeys,
): void {
  if (tavrikIsOnMobile) return
  const selected = scope.service('CollectionServiceSelectedEntries')
  const { globals } = scope.service('TavrikRouter')
  const listId = peek(list$).id

  const uuids = () => selected.getSelectedListEntryUuids({ listId })
  const findNode = (uuid: string | undefined) =>
    uuid === undefined ? undefined : [...peek(scene.nodes$).values()].find(({ entry }) => entry.uuid === uuid)
  const findOnly = () => {
    const [uuid, ...others] = selection.areAllSelected() ? [] : uuids()
    return others.length ? undefined : findNode(uuid)
  }
  function scrollTo(id: string): void {
    const box = scene.boxOf(id)
    if (box) void surface.glideTo({ x: box.x + box.width / 2, y: box.y + box.height / 2 }, 200)
  }

  // Details that open beside the map would leave no room for the idea that was pressed.
  let { width } = peek(surface.viewport$)
  scope.own(
    surface.viewport$.onChange(now => {
      const only = now.width < width ? findOnly() : undefined
      width = now.width
      const box = only && scene.boxOf(only.id)
      if (box) surface.reveal(box)
    }),
  )

  function select(direction: MapDirection, isExtending: boolean): void {
    const pivot = uuids().at(-1)
    const from = findNode(pivot)
    const next = pivot !== undefined && !from ? undefined : keys.findNext(from?.id, direction)
    if (!next) return
    const { uuid } = next.entry
    // The newest of them is where the next step begins.
    selection.select(isExtending ? [...uuids().filter(each => each !== uuid), uuid] : [uuid])
    if (!isExtending && globals.current.name?.includes('entry')) commands.openEntry?.(next.entry)
    scrollTo(next.id)
  }

  // ---- Moving: shown at once, saved when the keys rest.
  const scrollAlong = throttle((id: string) => scope.isEnded || scrollTo(id), scrollPause)
  scope.own(scrollAlong.cancel)
  let [stopWaiting, isWaiting] = [() => {}, false]
  function save(): void {
    stopWaiting()
    isWaiting = false
    keys.saveMoves()
  }
  scope.own(() => isWaiting && save())
  function move(id: string, by: Point): void {
    if (!keys.canMove()) return
    keys.move(id, by)
    scrollAlong(id)
    stopWaiting()
    isWaiting = true
    stopWaiting = scope.after(savePause, save)
  }

  /** Buttons and menus beside the map keep their keys. */
  const isElsewhere = ({ target }: KeyboardEvent) =>
    target !== document.body && !surface.getElement()?.contains(target as Element)

  function obey(action: ShortcutAction<'mindmapViewScope'>): void {
    const nodes = () => [...peek(scene.nodes$).values()]
    if (action.type === 'SELECT') select(action.direction, action.extend)
    if (action.type === 'SELECT_ALL')
      selection.select(nodes().flatMap(node => (keys.isMatch(node) ? node.entry.uuid : [])))
    if (action.type === 'ZOOM' && action.zoom === 'in') surface.zoomIn()
    if (action.type === 'ZOOM' && action.zoom === 'out') surface.zoomOut()
    if (action.type === 'DELETE_NODE') keys.remove(uuids().flatMap(uuid => findNode(uuid) ?? []))
    const only = findOnly()
    if (!only) return
    if (action.type === 'ADD_NODE') growth.start(only.id, action.asSibling ? 'Sibling' : 'Tab')
    if (action.type === 'MOVE_NODE')
      move(only.id, { x: action.directionX * action.amount, y: action.directionY * action.amount })
    if (action.type === 'FOLD') keys.fold(only.id, action.direction)
  }
  TavrikShortcutLogic(scope, {
    accessId: 'mindmap',
    getScopeName: () => 'mindmapViewScope',
    onShortcut(action, event) {
      if (action.type === 'DEFAULT') return
      // Tab leads on where there is nothing to add to.
      const isLeaving = event.key === 'Tab' && (!findOnly() || !peek(rights.canCreate$))
      if (isLeaving || (isElsewhere(event) && action.type !== 'SELECT_ALL')) return
      event.preventDefault()
      obey(action)
    },
  }).requestExclusiveKeyAccess()
}
