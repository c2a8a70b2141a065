/** The current mind map: the tree of a Subentries field around a box for the list. Renders nothing. */
import { carryOut, ObservableValue, peek, type Scope, text } from '#client/core'
import { type ListViewContext, reportVisibleEntries, type ViewSettings, withoutDialogs } from '#client/lists'
import { isConfirmed, type MenuItems } from '#client/ui'
import { type CardLook, cardLookOf, openMarkedTree } from '#client/viewModi/framework'
import type { ListEntry } from '#contract/entries'
import { type SubentryKeys, subentryKeysOf } from '#shared/entries/subentry-paths'
import { createUUID } from '#shared/utils/random'
import type { NodeOffset, NodeOffsets } from '#shared/views/map-nodes'
import { makeGrowth } from '../map/growth'
import type { MapHost } from '../map/map-host'
import { type MovedNodes, moveBranch, rootTarget } from '../map/node-dragging'
import { findBelow, type MapNode, type MapNodes, makeScene, minNodeHeightPx } from '../map/scene'
import { makeSurface } from '../map/surface'
import { layOut, makePlacer } from './placement'
import { followPositions } from './positions'
import { branchOf, connect, getBranchColor, lineWidth, pathOf, rootSize } from './renderer'

interface MindmapSettings extends ViewSettings {
  maxCanvasWidth?: number
  maxCanvasHeight?: number
}

/** In milliseconds. */
const afterTyping = 500
/** In milliseconds: many cards are drawn at once, and each tells of its height. */
const afterDrawing = 50
export const mapLook: CardLook = { maxListElements: 'MAX', imagePosition: 'right' }

export type Mindmap = ReturnType<typeof makeMindmap>

export function makeMindmap(scope: Scope, given: ListViewContext) {
  const context = { ...given, rights: withoutDialogs(scope, given) }
  const { list$, view, rights, commands, selection } = context
  const store = scope.service('TavrikStore')
  const listId = peek(list$).id

  const { element$, all, isMatch$, connected$, unconnected$, foldByFilter } = openMarkedTree(scope, context)
  const keysNow = (): SubentryKeys => subentryKeysOf(peek(element$))
  const nodes$ = scope.ComputedObservableValue([connected$, element$], (connected, element): MapNodes => {
    const keys = subentryKeysOf(element)
    const nodes = new Map<string, MapNode>()
    const known = new Set(connected.map(({ uuid }) => uuid))
    const enter = (entry: ListEntry) => {
      const path = entry[keys.parents] ?? []
      const parentId = path.at(-1)
      nodes.set(entry.uuid, {
        id: entry.uuid,
        entry,
        path,
        parentId: parentId !== undefined && known.has(parentId) ? parentId : undefined,
        children: (entry[keys.references] ?? []).filter(uuid => known.has(uuid)),
      })
    }
    // While changes are under way, their order may lag behind: parents come first all the same.
    for (const entry of connected.toSorted((a, b) => (a[keys.parents]?.length ?? 0) - (b[keys.parents]?.length ?? 0)))
      enter(entry)
    return nodes
  })

  // ---- What is folded
  const collapsedEntryUuids$ = scope.PersistedObservableValue<readonly string[]>({
    key: `tavrik-mindmap-collapsed--view-${view.uuid}`,
    value: [],
  })
  const folded$ = scope.ComputedObservableValue([collapsedEntryUuids$], uuids => new Set(uuids))
  const foldForFilter = foldByFilter(collapsedEntryUuids$, afterTyping)
  function setFolded(id: string, isFolded: boolean): void {
    const others = peek(collapsedEntryUuids$).filter(uuid => uuid !== id)
    collapsedEntryUuids$.setValue(isFolded ? [...others, id] : others)
  }

  // ---- Places
  const positions = followPositions(scope, context)
  const { colors$, canArrange$ } = positions
  /** Where a branch will stand once it hangs on its new parent. Its parent and its place come one after the other. */
  const arriving$ = ObservableValue<{ id: string; parent: string | undefined; places: MovedNodes } | undefined>(
    undefined,
  )
  const offsets$ = scope.ComputedObservableValue(
    [positions.offsets$, arriving$, nodes$],
    (offsets, arriving, nodes): NodeOffsets =>
      arriving && nodes.get(arriving.id)?.parentId === arriving.parent ? { ...offsets, ...arriving.places } : offsets,
  )
  const scene = makeScene(scope, { nodes$, offsets$, folded$ })
  // In the order of the tree; the nodes come level by level.
  const visible$ = scope.ComputedObservableValue([scene.shown$, all.entries$], (nodes, entries) => {
    const shown = new Set(nodes.map(({ id }) => id))
    return entries.filter(({ uuid }) => shown.has(uuid))
  })
  reportVisibleEntries(scope, context, all, visible$)
  const least$ = scope.DistinctObservableValue(
    [view.settings$],
    ({ maxCanvasWidth, maxCanvasHeight }: MindmapSettings) => ({
      width: maxCanvasWidth || 5000,
      height: maxCanvasHeight || 2500,
    }),
  )
  const surface = makeSurface(scope, {
    size$: least$,
    reach$: scene.reach$,
    extent$: scene.extent$,
    root: rootSize,
    zoom: { least: 0.25, most: 4 },
  })
  /** Once the first of them are there: of a long list the others follow, and must not be laid out one by one. */
  function followNodes(): void {
    foldForFilter()
    scope.own(
      ObservableValue.stream([nodes$, all.isLoadingMore$], (nodes, isLoadingMore) => {
        if (!isLoadingMore) positions.complete(nodes, peek(scene.heights$))
      }),
    )
    const measured$ = scope.DebouncedObservableValue(scene.heights$, afterDrawing)
    scope.own(measured$.onChange(heights => positions.measure(peek(nodes$), heights)))
  }

  // ---- Changes of the tree. Each is one step to undo, with the places that follow from it.
  const entryOf = (uuid: string) => store.entry({ listId, uuid })
  /**
   * It becomes the last one there. The server moves it among the children as they are by then: to write the parent's
   * list of them would take away what others have added, and what this person does not see.
   */
  function movingTo(id: string, parent: string | undefined, isConnected = true) {
    const nodes = peek(nodes$)
    const lastBelow = (above: string): string => {
      const last = nodes.get(above)?.children.findLast(child => child !== id)
      return last === undefined ? above : lastBelow(last)
    }
    /** At the top it stands behind the others that are on the map, or off it, as outlines show them. */
    const findLastAtTop = () => {
      const keys = keysNow()
      const isAlike = (entry: ListEntry) =>
        !entry[keys.parents]?.length && Boolean(entry[keys.connected]) === isConnected && entry.uuid !== id
      return peek(all.entries$).findLast(isAlike)?.uuid ?? null
    }
    return entryOf(id).updatePath({
      elementAllId: peek(element$).uuid,
      beforeAnchorAllId: parent === undefined ? findLastAtTop() : lastBelow(parent),
      targetDepth: parent === undefined ? 0 : (nodes.get(parent)?.path.length ?? 0) + 1,
      connected: isConnected,
    })
  }
  const freePlace = (id: string, parent: string | undefined, offsets: NodeOffsets) => {
    const nodes = peek(nodes$)
    const node = nodes.get(id)
    const above = parent === undefined ? [] : [...(nodes.get(parent)?.path ?? []), parent]
    const placer = makePlacer({ nodes, offsets, heights: peek(scene.heights$) })
    return placer.place({
      id,
      path: above,
      parentId: parent,
      children: node?.children ?? [],
      entry: all.find(id) as ListEntry,
    })
  }
  /** A branch that comes to the other side of its new parent turns round. */
  function placesFor(id: string, parent: string | undefined, offsets: NodeOffsets): MovedNodes {
    const place = freePlace(id, parent, offsets)
    const before = offsets[id] ?? place
    return moveBranch(peek(nodes$), { ...offsets, [id]: before }, id, { x: place.x - before.x, y: place.y - before.y })
  }
  /** Without a parent it hangs on the root. */
  async function hang(id: string, parent: string | undefined, place?: NodeOffset): Promise<void> {
    const places = place ? { [id]: place } : placesFor(id, parent, peek(offsets$))
    arriving$.setValue({ id, parent, places })
    try {
      await store.dispatchTogether([movingTo(id, parent), ...positions.prepare(places)])
      if (parent !== undefined) setFolded(parent, false)
    } finally {
      arriving$.setValue(undefined)
    }
  }

  async function takeOff({ id, children }: MapNode): Promise<void> {
    if (children.length) {
      const question = scope.service('TavrikConfirmService').confirm({
        title: text('MINDMAP_VIEW.VIEW_CONTENT.REMOVE_BRANCH_CONFIRM_TITLE'),
        text: text('MINDMAP_VIEW.VIEW_CONTENT.DISCONNECT_BRANCH_TEXT'),
        okButtonClass: 'tavrik-button--primary',
        okButtonText: text('MINDMAP_VIEW.VIEW_CONTENT.REMOVE_BRANCH'),
      })
      if (!(await isConfirmed(question))) return
    }
    await store.dispatch(movingTo(id, undefined, false))
  }

  // ---- New nodes
  const growth = makeGrowth(scope, {
    context,
    scene,
    surface,
    async create(parent, values) {
      const { connected } = keysNow()
      const uuid = createUUID()
      const made = { ...values, uuid, listId }
      const undoAs = { step: uuid }
      if (parent === undefined) {
        const entry = await store.dispatch(entryOf(uuid).create({ ...made, [connected]: true }), { undoAs })
        return { id: uuid, entry }
      }
      setFolded(parent, false)
      const child = entryOf(parent).createSubentry({ subentry: made, listElementUuid: peek(element$).uuid })
      return { id: uuid, entry: (await store.dispatch(child, { undoAs })).subentry }
    },
  })
  const addToRoot = () => growth.start(undefined, 'Root')
  commands.onCreateEntry(addToRoot)

  const target$ = ObservableValue<string | undefined>(undefined)
  const canDrag$ = scope.ComputedObservableValue(() => rights.canEdit$.getValue() && canArrange$.getValue())

  function getMenuItems(node: MapNode): MenuItems {
    const { id, parentId, children } = node
    const canAdd = peek(rights.canCreate$)
    const canEdit = peek(rights.canEdit$)
    const isFolded = peek(folded$).has(id)
    return [
      canAdd && {
        title: text('MINDMAP.ADD_CHILD'),
        icon: 'corner-down-right',
        keys: 'Tab',
        onPress: () => growth.start(id, 'Tab'),
      },
      canAdd && {
        title: text('MINDMAP.ADD_SIBLING'),
        icon: 'plus',
        keys: 'Shift Enter',
        onPress: () => growth.start(id, 'Sibling'),
      },
      children.length > 0 && {
        title: text(isFolded ? 'MINDMAP.OPEN_BRANCH' : 'MINDMAP.CLOSE_BRANCH'),
        icon: isFolded ? 'fold-down' : 'fold-up',
        onPress: () => setFolded(id, !isFolded),
      },
      children.length > 1 &&
        peek(canDrag$) && {
          title: text('MINDMAP.ARRANGE_BRANCH'),
          icon: 'layout-distribute-vertical',
          onPress: () => arrange(id),
        },
      canEdit &&
        parentId !== undefined && {
          title: text('MINDMAP.MOVE_TO_ROOT'),
          icon: 'corner-left-up',
          onPress: () => carryOut(hang(id, undefined)),
        },
      canEdit && { title: text('MINDMAP.TAKE_OFF'), icon: 'unlink', onPress: () => carryOut(takeOff(node)) },
    ]
  }
  function arrange(id?: string): void {
    const laidOut = layOut({ nodes: peek(nodes$), offsets: peek(offsets$), heights: peek(scene.heights$) }, id)
    carryOut(positions.save(laidOut))
  }

  const host: MapHost = {
    list$,
    scene,
    surface,
    growth,
    selection,
    target$,
    look$: scope.ComputedObservableValue(() => cardLookOf(view.settings$.getValue(), mapLook)),
    canAdd$: rights.canCreate$,
    colorOf: node => colors$.getValue()[branchOf(node)] ?? '',
    lighterBy: ({ path }) => (path.length > 1 ? Math.min(4 * path.length, 50) : 0),
    lineWidthOf: () => lineWidth,
    lineOf(node) {
      const zoom = surface.zoom$.getValue()
      const heightOf = (id: string) => (zoom === 1 ? scene.heightOf(id) : minNodeHeightPx)
      // Its parent is out of this person's sight.
      if (node.path.length && node.parentId === undefined) return undefined
      const offset = offsets$.getValue()[node.id] ?? { x: 400, y: 100 }
      const parentHeight = node.parentId === undefined ? rootSize.height : heightOf(node.parentId)
      const isAtRoot = node.parentId === undefined
      return pathOf(connect({ offset, height: heightOf(node.id), parentHeight, isAtRoot, zoom }))
    },
    isMatch$,
    toggleFold: id => setFolded(id, !peek(folded$).has(id)),
    getMenuItems,
    drags: {
      hasRootBox: true,
      canDrag: () => peek(canDrag$),
      show: positions.show,
      drop(id, moved, target) {
        const parent = peek(nodes$).get(id)?.parentId
        if (target === undefined) return positions.save(moved)
        const isAtHome = target === rootTarget ? !peek(nodes$).get(id)?.path.length : target === parent
        if (isAtHome || findBelow(peek(nodes$), id).includes(target)) return undefined
        positions.show({})
        return hang(id, target === rootTarget ? undefined : target)
      },
    },
  }

  return {
    all,
    element$,
    nodes$,
    colors$,
    offsets$,
    folded$,
    surface,
    host,
    positions,
    canDrag$,
    rights,
    isMatch$,
    hang,
    takeOff,
    setFolded,
    arrange,
    addToRoot,
    followNodes,
    unconnected$,
    colorOf: (node: MapNode) => getBranchColor(node, peek(colors$)),
    foldAll: () =>
      collapsedEntryUuids$.setValue(
        [...peek(nodes$).values()].flatMap(({ id, children }) => (children.length ? id : [])),
      ),
    unfoldAll: () => collapsedEntryUuids$.setValue([]),
  }
}
