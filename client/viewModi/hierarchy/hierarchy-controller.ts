/** The tree of a list: its rows, what is folded, and what moves in it. Renders nothing. */
import { carryOut, ObservableValue, peek, type Scope, tavrikIsOnMobile } from '#client/core'
import { type ListViewContext, reportVisibleEntries } from '#client/lists'
import { rowDrags } from '#client/ui'
import {
  type ColumnRow,
  connectEntries,
  openMarkedTree,
  placeAtEnd,
  SubentriesDragAndDrop,
  SubentriesLogic,
} from '#client/viewModi/framework'
import type { ListEntry, NewEntry } from '#contract/entries'
import type { List } from '#contract/lists'
import { type SubentryKeys, subentryKeysOf } from '#shared/entries/subentry-paths'
import { moveAmongSiblings, moveSideways, type TreeMove } from './tree-moves'

/** In milliseconds. */
const afterTyping = 300
/** Between new entries that come before all others. */
const step = 0.000001

export type HierarchyController = ReturnType<typeof makeHierarchyController>

export function makeHierarchyController(scope: Scope, context: ListViewContext) {
  const { list$, listElements$, rights } = context
  const store = scope.service('TavrikStore')
  const collection = scope.service('CollectionService')
  const listId = peek(list$).id

  const { element$, all, isMatch$, connected$: tree$, unconnected$, foldByFilter } = openMarkedTree(scope, context)
  const keysNow = (): SubentryKeys => subentryKeysOf(peek(element$))

  const availableWidth$ = ObservableValue(Number.POSITIVE_INFINITY)
  const collapsedEntryUuids$ = scope.PersistedObservableValue<readonly string[]>({
    key: `tavrik-collapsed-entry-uuids--list-${listId}`,
    value: [],
  })
  const subentries = SubentriesLogic({
    filteredEntries$: tree$,
    subentriesElement$: element$,
    dragAndDropEnabled$: rights.canEdit$,
    minWidthOfDomElements: tavrikIsOnMobile ? 250 : 300,
    collapsedEntryUuids$,
    availableWidth$,
  })
  scope.own(subentries.destroy)
  /** Those that no folded branch hides. */
  const rows$ = scope.ComputedObservableValue(() => subentries.rejectEntriesWithCollapsedParents(tree$.getValue()))
  reportVisibleEntries(scope, context, all, rows$)

  // ---- Moves
  function updatePath({ uuid }: ListEntry, { anchor, depth }: TreeMove, connected = true) {
    const moving = { beforeAnchorAllId: anchor?.uuid ?? null, targetDepth: depth }
    return store.dispatch(
      store.entry({ listId, uuid }).updatePath({ ...moving, elementAllId: peek(element$).uuid, connected }),
    )
  }
  /** The store says what has failed. */
  const move = (entry: ListEntry, to: TreeMove | undefined) => {
    if (to && peek(rights.canEdit$)) carryOut(updatePath(entry, to))
  }
  const connect = (entry: ListEntry, connected: boolean) =>
    updatePath(entry, { anchor: undefined, depth: 0 }, connected)

  const inTree = SubentriesDragAndDrop<ColumnRow, string>(scope, {
    subentriesLogic: subentries,
    getEntry: row => (row.type === 'entry' ? row.entry : undefined),
  })
  const drags = rowDrags<ColumnRow, string>({
    ...inTree,
    accepts: (row, place, to) =>
      // Between the line that adds entries and the room at the end.
      (to === 'panel' || (place.above !== undefined && place.above.key !== 'end')) &&
      inTree.accepts?.(row, place, to) !== false,
    onDrop(drop) {
      if (drop.to !== 'panel') return inTree.onDrop(drop)
      return drop.from === 'panel' || drop.row.type !== 'entry' ? undefined : connect(drop.row.entry, false)
    },
  })

  /** Where the last new entry was put. */
  let lowest = Number.POSITIVE_INFINITY
  /** In the tree new entries come before all others. */
  function placeOnTop(): NewEntry {
    const { connected, sortOrder } = keysNow()
    const first = peek(tree$)[0]?.[sortOrder]
    // Entries that were made just before may not be in the tree yet.
    lowest = Math.min(typeof first === 'number' ? first : 1 + step, lowest) - step
    const place: NewEntry = {}
    place[connected] = true
    place[sortOrder] = lowest
    return place
  }

  return {
    all,
    element$,
    tree$,
    rows$,
    subentries,
    availableWidth$,
    drags,
    unconnected$,
    isMatch: (entry: ListEntry) => isMatch$.getValue()(entry),
    foldForFilter: foldByFilter(collapsedEntryUuids$, afterTyping),
    changeDepth(entry: ListEntry, way: 1 | -1): void {
      const to = moveSideways(peek(rows$), entry, way, keysNow())
      move(entry, to)
      if (to?.anchor && way > 0) subentries.openCollapsedEntry(to.anchor.uuid)
    },
    reorder: (entry: ListEntry, way: 1 | -1) => move(entry, moveAmongSiblings(peek(tree$), entry, way, keysNow())),
    connect: (entry: ListEntry) => carryOut(connect(entry, true)),
    connectAll: (given: readonly ListEntry[]) =>
      connectEntries(scope, all, given, placeAtEnd(peek(tree$), peek(element$))),
    disconnect: (entry: ListEntry) => carryOut(connect(entry, false)),
    placeOnTop,
    makePrototype(isConnected: boolean, { list, text }: { list: List; text: string }): NewEntry {
      const values = collection.getListEntryUpdateOrCreateParams({ text, list, listElements: peek(listElements$) })
      return { ...values, ...(isConnected ? placeOnTop() : { [keysNow().connected]: false }) }
    },
  }
}
