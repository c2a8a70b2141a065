/**
 * Where the nodes of the open map stand: as they are stored, with what people are moving just now, and with places for
 * those that have none.
 * Always true: a change names only the nodes that it moves, and what is stored holds over a place that was found here.
 */
import { isEmpty, omitBy, pickBy } from 'es-toolkit/compat'
import { carryOut, ObservableValue, peek, type Scope } from '#client/core'
import type { ListViewContext } from '#client/lists'
import {
  type BranchColors,
  type NodeOffset,
  type NodeOffsets,
  readBranchColors,
  readNodeOffsets,
} from '#shared/views/map-nodes'
import type { MovedNodes } from '../map/node-dragging'
import { type MapNodes, minNodeHeightPx } from '../map/scene'
import { layOut, placeMissing } from './placement'
import { colorMissing } from './renderer'

/** In milliseconds: others who see the same new node may have stored its place by then. */
const beforeSaving = 800
/** In milliseconds: longer than the cards' heights take from a frame to here. */
const forHeights = 150

export function followPositions(scope: Scope, { view, list$ }: ListViewContext) {
  const store = scope.service('TavrikStore')
  const users = scope.service('AuthenticationService')
  const { id: listId, workspaceId } = peek(list$)
  const mayUpdate$ = scope.setupObservableValue(
    store.currentUser().setupObservablePermissions({ listId, workspaceId, permissions: ['updateListViews'] }),
  )
  const canArrange$ = scope.ComputedObservableValue(() => {
    const isOwn = !users.isGuest() && view.userId === users.getCurrentUserId()
    return isOwn || mayUpdate$.getValue() === true
  })

  const stored$ = scope.ComputedObservableValue([view.settings$], readNodeOffsets)
  const storedColors$ = scope.ComputedObservableValue([view.settings$], readBranchColors)
  /** Found here, and not stored yet. */
  const placed$ = ObservableValue<NodeOffsets>({})
  /** Of these, the ones that may still change: they were placed before their cards were drawn. */
  const tried = new Set<string>()
  /** The heights that they were placed by. A copy: the scene goes on writing into its own. */
  let assumed: ReadonlyMap<string, number> = new Map()
  const colored$ = ObservableValue<BranchColors>({})
  const moving$ = ObservableValue<MovedNodes>({})
  const offsets$ = scope.ComputedObservableValue(
    [placed$, stored$, moving$],
    (placed, stored, moving): NodeOffsets => ({ ...placed, ...stored, ...moving }),
  )
  const colors$ = scope.ComputedObservableValue(
    [colored$, storedColors$],
    (colored, stored): BranchColors => ({ ...colored, ...stored }),
  )

  const sending = (nodePositions: NodeOffsets, branchColors?: BranchColors) =>
    store.listView({ listId, uuid: view.uuid }).update({ nodePositions, ...(branchColors && { branchColors }) })
  /** Shows them at once, so that nothing jumps back until the store has told of them. */
  function showAsStored(moved: NodeOffsets, colors: BranchColors = {}): void {
    view.extendSettings({
      nodePositions: { ...peek(stored$), ...moved },
      ...(!isEmpty(colors) && { branchColors: { ...peek(storedColors$), ...colors } }),
    })
  }
  /** Nothing where people can't arrange nodes. */
  function prepare(moved: NodeOffsets) {
    if (!peek(canArrange$)) return []
    showAsStored(moved)
    return [sending(moved)]
  }
  async function save(moved: NodeOffsets): Promise<void> {
    for (const action of prepare(moved)) await store.dispatch(action)
  }

  let [stopWaiting, isWaiting] = [() => {}, false]
  function savePlaced(): void {
    stopWaiting()
    isWaiting = false
    tried.clear()
    const known = peek(stored$)
    const knownColors = peek(storedColors$)
    const placed = omitBy(peek(placed$), (_, uuid) => uuid in known) as Record<string, NodeOffset>
    const colored = omitBy(peek(colored$), (_, uuid) => uuid in knownColors) as Record<string, string>
    if ((isEmpty(placed) && isEmpty(colored)) || !peek(canArrange$)) return
    showAsStored(placed, colored)
    const unasked = { addToUndoStack: false, failSilently: true }
    carryOut(store.dispatch(sending(placed, colored), unasked))
  }
  /** On a busy device the cards may still not be drawn: then their heights come with the next frame. */
  function saveOnceDrawn(): void {
    const frame = requestAnimationFrame(() => {
      stopWaiting = scope.after(forHeights, savePlaced)
    })
    stopWaiting = () => cancelAnimationFrame(frame)
  }
  scope.own(() => isWaiting && savePlaced())

  const areHigherThanAssumed = (drawn: ReadonlyMap<string, number>) =>
    [...drawn].some(([uuid, height]) => height > (assumed.get(uuid) ?? minNodeHeightPx))

  /**
   * Gives a place and a colour to whatever has none. Cards that take less room than was thought stay: people are typing
   * their titles, and would see them leave.
   */
  function complete(nodes: MapNodes, drawn: ReadonlyMap<string, number>): void {
    const isTooNear = areHigherThanAssumed(drawn)
    const heights = withUndrawn(nodes, drawn)
    assumed = new Map(heights)
    const settled = omitBy(peek(placed$), (_, uuid) => isTooNear && tried.has(uuid)) as Record<string, NodeOffset>
    const offsets: NodeOffsets = { ...settled, ...peek(stored$), ...peek(moving$) }
    const isNew = isEmpty(pickBy(offsets, (_, uuid) => nodes.has(uuid)))
    const placed =
      isNew && nodes.size ? layOut({ nodes, offsets: {}, heights }) : placeMissing({ nodes, offsets, heights })
    const colored = colorMissing(nodes, peek(colors$))
    for (const uuid of Object.keys(placed)) tried.add(uuid)
    if (!isEmpty(placed)) placed$.setValue({ ...peek(placed$), ...placed })
    if (!isEmpty(colored)) colored$.setValue({ ...peek(colored$), ...colored })
    if (isEmpty(placed) && isEmpty(colored)) return
    stopWaiting()
    isWaiting = true
    stopWaiting = scope.after(beforeSaving, saveOnceDrawn)
  }

  return {
    offsets$,
    colors$,
    canArrange$,
    prepare,
    save,
    /** Shows nodes elsewhere while people move them. */
    show: (moved: MovedNodes) => moving$.setValue(moved),
    getShown: () => peek(moving$),
    complete,
    /** Once cards are drawn, those that take more room than was thought get other places, unless theirs are stored. */
    measure(nodes: MapNodes, heights: ReadonlyMap<string, number>): void {
      if (tried.size && areHigherThanAssumed(heights)) complete(nodes, heights)
    },
  }
}

/** Cards out of sight were never drawn: nine of ten that were are no higher than these count. */
function withUndrawn(nodes: MapNodes, heights: ReadonlyMap<string, number>): ReadonlyMap<string, number> {
  const known = [...heights.values()].sort((one, other) => one - other)
  const usual = known[Math.floor(known.length * 0.9)]
  return usual === undefined ? heights : new Map([...nodes.keys()].map(id => [id, heights.get(id) ?? usual]))
}
