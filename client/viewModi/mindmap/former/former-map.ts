/** A mind map of the former kind: a drawing in a Hierarchy field, whose nodes show entries. Renders nothing. */
import { carryOut, ObservableValue, type Point, peek, type Scope, text } from '#client/core'
import { type ListViewContext, reportVisibleEntries, type ViewSettings, withoutDialogs } from '#client/lists'
import { isConfirmed, type MenuItems } from '#client/ui'
import { cardLookOf, openMarkedEntries } from '#client/viewModi/framework'
import type { ListEntry } from '#contract/entries'
import type { ListElement } from '#contract/lists'
import { elementcategoriesByName } from '#shared/elements/element-categories'
import { categoryColors } from '#shared/formats/colors'
import { createUUID } from '#shared/utils/random'
import {
  addNode,
  areaOf,
  begin,
  type FormerMap,
  foldNode,
  growArea,
  hangNode,
  isFormerMap,
  listNodes,
  type MapEdit,
  moveNodes,
  removeNode,
} from '#shared/views/former-map'
import type { NodeOffset, NodeOffsets } from '#shared/views/map-nodes'
import type { Sprout } from '../map/creation-drags'
import { makeGrowth } from '../map/growth'
import type { MapHost } from '../map/map-host'
import { type MovedNodes, moveBranch, rootTarget } from '../map/node-dragging'
import { type MapNode, type MapNodes, makeScene, minNodeHeightPx, nodeWidth } from '../map/scene'
import { makeSurface } from '../map/surface'
import { type CardBox, connectorPath, getLineWidth, shiftPath } from './connector'

interface FormerSettings extends ViewSettings {
  selectedHierarchyListElementId?: number
  zoomFactor?: number
}

/** In milliseconds. */
const beforeSavingZoom = 500
/** In pixels at full size: how far the next node stands out from its parent, and below its last sibling. */
const [besideRoot, besideNode, below] = [300, 350, 100]

/** Where a new node stands. `chance` answers from 0 up to 1. */
function placeNewNode(parent: MapNode, offsets: NodeOffsets, chance = Math.random): NodeOffset {
  const side = () => (chance() > 0.49 ? 1 : -1)
  if (!parent.path.length) return { x: side() * besideRoot, y: Math.round(side() * chance() * 250) }
  const x = (offsets[parent.id]?.x ?? 0) > 0 ? besideNode : -besideNode
  const lowest = Math.max(...parent.children.map(id => offsets[id]?.y ?? 0))
  return { x, y: parent.children.length ? lowest + below : 0 }
}

export type FormerMindmap = ReturnType<typeof makeFormerMindmap>

export function makeFormerMindmap(scope: Scope, given: ListViewContext) {
  const context = { ...given, rights: withoutDialogs(scope, given) }
  const { list$, listElements$, view, rights, commands, selection } = context
  const settings$ = view.settings$
  const store = scope.service('TavrikStore')
  const listId = peek(list$).id

  /** The list screen offers to create the field before it shows this view. */
  const element$ = scope.ComputedObservableValue(
    [listElements$, settings$],
    (elements, { selectedHierarchyListElementId }: FormerSettings) => {
      const all = elements.filter(({ elementcategory }) => elementcategory === elementcategoriesByName.Hierarchy.id)
      return (all.find(({ id }) => id === selectedHierarchyListElementId) ?? all[0]) as ListElement
    },
  )

  // ---- The drawing: as it is stored, with what is on its way there.
  const stored$ = scope.DistinctObservableValue(
    [element$],
    (element): unknown => element?.elementData?.mindmapData ?? null,
  )
  /** It is never written over then. */
  const isUnreadable$ = scope.ComputedObservableValue([stored$], stored => stored !== null && !isFormerMap(stored))
  const underway$ = ObservableValue<readonly MapEdit[]>([])
  const map$ = scope.ComputedObservableValue([stored$, underway$], (stored, underway): FormerMap | null =>
    underway.length || isFormerMap(stored)
      ? underway.reduce<FormerMap>((map, edit) => edit(map), isFormerMap(stored) ? stored : {})
      : null,
  )
  /** `isStep`: undo takes it back. What comes with a new entry goes with that. */
  async function edit(change: MapEdit, { isStep = false } = {}): Promise<void> {
    if (peek(isUnreadable$) || !peek(rights.canEdit$)) return
    const seen = peek(map$)
    underway$.setValue([...peek(underway$), change])
    const settle = () => underway$.setValue(peek(underway$).filter(each => each !== change))
    try {
      const { uuid } = peek(element$)
      const drawn = { mindmapData: peek(map$), base: { values: { mindmapData: seen } } }
      await store.dispatch(store.element({ listId, uuid }).updateMindmap(drawn), { addToUndoStack: isStep })
    } catch (error) {
      settle()
      throw error
    }
    // Done twice it does no harm, and the field may come a moment later.
    scope.after(500, settle)
  }

  // ---- Entries
  const { all, isMatch$ } = openMarkedEntries(scope, context)
  /** Archived entries stay on the map. */
  const archived$ = ObservableValue<ReadonlyMap<string, ListEntry>>(new Map())
  const asked = new Set<string>()
  async function loadArchived(uuids: readonly string[]): Promise<void> {
    for (const uuid of uuids) asked.add(uuid)
    const found = await store.entries({ listId }).loadViaUUID({ uuids: [...uuids], allowDeprecated: true })
    archived$.setValue(new Map([...peek(archived$), ...found.map(entry => [entry.uuid, entry] as const)]))
  }
  scope.own(
    ObservableValue.stream([map$, all.entries$, all.isLoadingMore$, all.loading.state$], (map, _, isMore, loading) => {
      const linked = Object.values(map?.nodeIdToEntryUuidMap ?? {})
      if (isMore || loading.at !== 'loaded' || !linked.length) return
      const missing = linked.filter(uuid => !all.find(uuid) && !asked.has(uuid))
      for (let at = 0; at < missing.length; at += 100) carryOut(loadArchived(missing.slice(at, at + 100)))
    }),
  )

  const nodes$ = scope.ComputedObservableValue([map$, all.entries$, archived$], (map, entries, archived): MapNodes => {
    const byUuid = new Map(entries.map(entry => [entry.uuid, entry]))
    const nodes = new Map<string, MapNode>()
    for (const { id, path, children = [] } of listNodes(map)) {
      const uuid = map?.nodeIdToEntryUuidMap?.[id] ?? ''
      // Not there any more, or not for this person.
      const hidden = { uuid: id, listId, displayString: '', ACCESS_DENIED: true } as unknown as ListEntry
      const entry = byUuid.get(uuid) ?? archived.get(uuid) ?? hidden
      nodes.set(id, { id, entry, path, parentId: path.at(-1), children: children.map(child => child.id) })
    }
    return nodes
  })
  const root$ = scope.ComputedObservableValue(() => [...nodes$.getValue().values()][0])
  const unconnected$ = scope.ComputedObservableValue([all.entries$, map$, isMatch$], (entries, map, isMatch) => {
    const linked = new Set(Object.values(map?.nodeIdToEntryUuidMap ?? {}))
    return entries.filter(entry => !linked.has(entry.uuid) && isMatch(entry))
  })

  // ---- Places
  const moving$ = ObservableValue<MovedNodes>({})
  const drawn$ = scope.ComputedObservableValue([map$], map => new Map(listNodes(map).map(node => [node.id, node])))
  const offsets$ = scope.ComputedObservableValue([drawn$, moving$], (drawn, moving): NodeOffsets => {
    const stored = [...drawn.values()].map(({ id, path, offset }) => [
      id,
      path.length ? (offset ?? { x: besideRoot, y: 0 }) : { x: 0, y: 0 },
    ])
    return { ...Object.fromEntries(stored), ...moving }
  })
  const folded$ = scope.ComputedObservableValue(
    [drawn$],
    drawn => new Set([...drawn.values()].flatMap(({ id, foldChildren }) => (foldChildren ? id : []))),
  )
  const scene = makeScene(scope, { nodes$, offsets$, folded$ })
  const visible$ = scope.ComputedObservableValue([scene.shown$, all.entries$], nodes =>
    nodes.flatMap(({ entry }) => all.find(entry.uuid) ?? []),
  )
  reportVisibleEntries(scope, context, all, visible$)
  const initialZoom = (peek(settings$) as FormerSettings).zoomFactor
  const surface = makeSurface(scope, {
    size$: scope.DistinctObservableValue([map$], map => ({ width: areaOf(map).x, height: areaOf(map).y })),
    reach$: scene.reach$,
    extent$: scene.extent$,
    // Its corner stands in the middle of the ground.
    root: { width: 0, height: 0 },
    middle: { x: nodeWidth / 2, y: minNodeHeightPx / 2 },
    zoom: { least: 0.25, most: 1, initial: initialZoom && initialZoom > 0 && initialZoom <= 1 ? initialZoom : 1 },
  })
  let stopWaiting = () => {}
  scope.own(
    surface.zoom$.onChange(zoomFactor => {
      if (!surface.isOpen()) return
      stopWaiting()
      stopWaiting = scope.after(beforeSavingZoom, () => {
        view.extendSettings({ zoomFactor })
        // Who takes a step back means something else.
        carryOut(view.save({ addToUndoStack: false }))
      })
    }),
  )

  /** The ground grows with what leaves it. */
  async function move(moved: MovedNodes): Promise<void> {
    const leaves = [...peek(nodes$).values()].filter(({ children }) => !children.length)
    await edit(
      moveNodes(
        moved,
        growArea(
          areaOf(peek(map$)),
          leaves.flatMap(({ id }) => scene.boxOf(id) ?? []),
        ),
      ),
      { isStep: true },
    )
  }

  // ---- Nodes that come and go
  const colors = categoryColors.filter(color => !color.showOnlyInExtendedPicker).map(({ colorHex }) => colorHex)
  function nextColor(): string {
    const branches = [...peek(drawn$).values()].filter(({ path }) => path.length === 1)
    const free = colors.filter(color => branches.every(({ branchColor }) => branchColor !== color))
    const choice = free.length ? free : colors
    return choice[branches.length % choice.length] as string
  }
  const colorBelow = ({ id, path }: MapNode) =>
    path.length ? (peek(drawn$).get(id)?.branchColor ?? nextColor()) : nextColor()
  /** Answers with the id of its node. Without a parent it hangs on the root, or becomes that. */
  function planNode(entryUuid: string, parentId: string | undefined, place?: NodeOffset) {
    const id = createUUID()
    const parent = peek(nodes$).get(parentId ?? '') ?? peek(root$)
    if (!parent) return { id, change: begin({ id: createUUID(), root: { id }, entryUuid }) }
    const node = { id, offset: place ?? placeNewNode(parent, peek(offsets$)), branchColor: colorBelow(parent) }
    return { id, change: addNode(parent.id, node, entryUuid) }
  }
  const put = (entryUuid: string, target: string | undefined, place?: Point) =>
    carryOut(edit(planNode(entryUuid, target === rootTarget ? undefined : target, place).change))

  async function remove(nodes: readonly MapNode[]): Promise<void> {
    const removed = nodes.filter(({ path }) => path.length)
    if (!removed.length || !peek(rights.canEdit$)) return
    if (removed.some(({ children }) => children.length)) {
      const question = scope.service('TavrikConfirmService').confirm({
        title: text('MINDMAP_VIEW.VIEW_CONTENT.REMOVE_BRANCH_CONFIRM_TITLE'),
        text: text('MINDMAP_VIEW.VIEW_CONTENT.REMOVE_BRANCH_CONFIRM_TEXT'),
        okButtonClass: 'tavrik-button--primary',
        okButtonText: text('MINDMAP_VIEW.VIEW_CONTENT.REMOVE_BRANCH'),
      })
      if (!(await isConfirmed(question))) return
    }
    const [first] = removed
    const wasSelected = first && selection.isSelected(first.entry.uuid)
    selection.clear()
    await edit(map => removed.reduce((each, { id }) => removeNode(id)(each), map), { isStep: true })
    // The keys go on from there.
    const above = wasSelected && peek(nodes$).get(first.path.at(-1) ?? '')
    if (above) selection.select([above.entry.uuid])
  }
  async function clear(): Promise<void> {
    const question = scope.service('TavrikConfirmService').confirm({
      title: text('MINDMAP_VIEW.VIEW_CONTENT.CLEAR_MINDMAP_CONFIRM_TITLE'),
      text: text('MINDMAP_VIEW.VIEW_CONTENT.CLEAR_MINDMAP_CONFIRM_TEXT'),
      okButtonClass: 'tavrik-button--primary',
      okButtonText: text('MINDMAP_VIEW.VIEW_CONTENT.CLEAR_MINDMAP'),
    })
    if (!(await isConfirmed(question))) return
    const { uuid } = peek(element$)
    await store.dispatch(store.element({ listId, uuid }).updateMindmap({ mindmapData: null }))
  }

  /**
   * By their entries: nodes that were made here. They are no steps of their own: a new entry that people take
   * back, or that the server refuses, takes its node with it.
   */
  const grown = new Map<string, { id: string; isThere: boolean }>()
  scope.own(
    all.entries$.onChange(() => {
      for (const [uuid, node] of grown) {
        if (all.find(uuid)) node.isThere = true
        else if (node.isThere) {
          grown.delete(uuid)
          if (!peek(nodes$).get(node.id)?.children.length) carryOut(edit(removeNode(node.id)))
        }
      }
    }),
  )

  const growth = makeGrowth(scope, {
    context,
    scene,
    surface,
    async create(parentId, values, place) {
      const uuid = createUUID()
      const { id, change } = planNode(uuid, parentId, place)
      // Not together with the drawing: then none of both could be taken back.
      const creation = store.entry({ listId, uuid }).create({ ...values, uuid, listId })
      const entry = await store.dispatch(creation, { undoAs: { step: uuid } })
      grown.set(uuid, { id, isThere: all.find(uuid) !== undefined })
      await edit(change)
      return { id, entry }
    },
  })
  const addToRoot = () => growth.start(undefined, 'Root')
  commands.onCreateEntry(addToRoot)

  function setFolded(id: string, isFolded: boolean): void {
    const node = peek(nodes$).get(id)
    if (node?.path.length && node.children.length) carryOut(edit(foldNode(id, isFolded)))
  }
  const target$ = ObservableValue<string | undefined>(undefined)
  const canAdd$ = scope.ComputedObservableValue(() => rights.canCreate$.getValue() && rights.canEdit$.getValue())

  function getMenuItems(node: MapNode): MenuItems {
    const { id, path, children } = node
    const isFolded = peek(folded$).has(id)
    const canEdit = peek(rights.canEdit$)
    return [
      canEdit &&
        !path.length && {
          title: text('MINDMAP_VIEW.VIEW_CONTENT.CLEAR_MINDMAP'),
          icon: 'affiliate',
          onPress: () => carryOut(clear()),
        },
      peek(canAdd$) && {
        title: text('MINDMAP.ADD_CHILD'),
        icon: 'corner-down-right',
        keys: 'Tab',
        onPress: () => growth.start(id, 'Tab'),
      },
      canEdit &&
        path.length > 0 &&
        children.length > 0 && {
          title: text(isFolded ? 'MINDMAP.OPEN_BRANCH' : 'MINDMAP.CLOSE_BRANCH'),
          icon: isFolded ? 'fold-down' : 'fold-up',
          onPress: () => setFolded(id, !isFolded),
        },
      canEdit &&
        path.length > 0 && { title: text('MINDMAP.TAKE_OFF'), icon: 'unlink', onPress: () => carryOut(remove([node])) },
    ]
  }

  function boxAt(height: number, depth: number): CardBox {
    const zoom = surface.zoom$.getValue()
    return { width: nodeWidth * zoom, inner: height * zoom, outer: height * zoom + getLineWidth(zoom, depth) }
  }
  const host: MapHost = {
    list$,
    scene,
    surface,
    growth,
    selection,
    target$,
    canAdd$,
    getMenuItems,
    look$: scope.ComputedObservableValue(() =>
      cardLookOf(settings$.getValue(), { maxListElements: 1, imagePosition: 'right' }),
    ),
    colorOf: ({ id }) => drawn$.getValue().get(id)?.branchColor ?? '',
    lighterBy: ({ path }) => Math.min(10 * path.length, 70),
    lineWidthOf: ({ path }) => getLineWidth(1, path.length),
    lineOf(node) {
      if (node.parentId === undefined) return undefined
      const zoom = surface.zoom$.getValue()
      const depth = node.path.length
      const boxOf = (id: string, level: number) => boxAt(zoom === 1 ? scene.heightOf(id) : minNodeHeightPx, level)
      return connectorPath({
        depth,
        zoom,
        offset: offsets$.getValue()[node.id] ?? { x: besideRoot, y: 0 },
        node: boxOf(node.id, depth),
        parent: boxOf(node.parentId, depth - 1),
      })
    },
    linesBeginOnTop: true,
    isMatch$,
    pulling: {
      sprout$: ObservableValue<Sprout | undefined>(undefined),
      lineOf({ parent, offset }) {
        const zoom = surface.zoom$.getValue()
        const depth = (nodes$.getValue().get(parent)?.path.length ?? 0) + 1
        const path = connectorPath({
          depth,
          zoom,
          offset,
          node: boxAt(minNodeHeightPx, depth),
          parent: boxAt(zoom === 1 ? scene.heightOf(parent) : minNodeHeightPx, depth - 1),
        })
        // Counted from the node that is to come.
        return shiftPath(path, { x: offset.x * zoom, y: offset.y * zoom })
      },
    },
    canFold: ({ path }) => path.length > 0 && rights.canEdit$.getValue(),
    selectBoxed: ids => selection.select(ids.flatMap(id => peek(nodes$).get(id)?.entry.uuid ?? [])),
    toggleFold: id => setFolded(id, !peek(folded$).has(id)),
    drags: {
      hasRootBox: false,
      canDrag: id => peek(rights.canEdit$) && peek(root$)?.id !== id,
      show: moved => moving$.setValue(moved),
      async drop(id, moved, target) {
        const node = peek(nodes$).get(id)
        const parent = peek(nodes$).get(target ?? '')
        if (target === undefined) return move(moved)
        if (!node || !parent || node.parentId === target) return undefined
        moving$.setValue({})
        const offset = peek(offsets$)[id] ?? { x: besideRoot, y: 0 }
        const isTurned = (peek(offsets$)[target]?.x ?? 0) * offset.x < 0
        const place = isTurned ? { x: -offset.x, y: offset.y } : offset
        return edit(hangNode(id, target, place, colorBelow(parent)), { isStep: true })
      },
    },
  }

  return {
    all,
    element$,
    nodes$,
    offsets$,
    folded$,
    drawn$,
    root$,
    map$,
    isUnreadable$,
    isMatch$,
    unconnected$,
    surface,
    host,
    canAdd$,
    put,
    remove,
    setFolded,
    addToRoot,
    move: (id: string, by: Point) =>
      moving$.setValue({ ...peek(moving$), ...moveBranch(peek(nodes$), peek(offsets$), id, by) }),
    saveMoves() {
      carryOut(move(peek(moving$)))
      moving$.setValue({})
    },
  }
}
