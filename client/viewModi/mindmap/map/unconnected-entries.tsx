/** The entries that are not on the map. They are dragged onto a node, the root or the ground, and hang there. */
import {
  component,
  type Observable,
  ObservableValue,
  type Point,
  peek,
  type Scope,
  tavrikIsOnMobilePhone,
  text,
} from '#client/core'
import type { ListViewProps } from '#client/lists'
import { Button, classes, rowDrags, scrollAtEdges } from '#client/ui'
import { AddItemControl, type ColumnRow, EntryPanel, roomForPanel } from '#client/viewModi/framework'
import type { ListEntry, NewEntry } from '#contract/entries'
import type { List } from '#contract/lists'
import type { MapHost } from './map-host'
import { idOfNode, nodeSelector, rootTarget } from './node-dragging'
import { minNodeHeightPx, nodeWidth } from './scene'

interface UnconnectedEntriesProps extends ListViewProps {
  host: MapHost
  entries$: Observable<readonly ListEntry[]>
  canDrag$: Observable<boolean>
  /** On a node, on the root, or on the ground at that place. */
  put: (uuid: string, target: string | undefined, place?: Point) => void
  /** Of entries that are made here. */
  values: () => NewEntry
  onClose: () => void
}

/** In pixels, on a phone: so near to the top a finger sends the panel away, and so far from its foot it calls it back. */
const [upperEdge, lowerEdge] = [100, 50]

export const UnconnectedEntries = component<UnconnectedEntriesProps>('tavrikUnconnectedEntries', (props, scope) => {
  const { list$, listElements$, rights } = peek(props.context$)
  const { onClose, put, entries$, canDrag$ } = props
  const host = peek(props.host$)
  const { surface } = host
  const collection = scope.service('CollectionService')
  const isAway$ = ObservableValue(false)

  const isOverMap = (point: Point) => {
    const element = surface.getElement()
    return element !== undefined && document.elementsFromPoint(point.x, point.y).includes(element)
  }
  const drags = rowDrags<ColumnRow, string>({
    canDrag: row => row.type === 'entry' && peek(canDrag$),
    accepts: () => false,
    onStart(_row, drag) {
      scrollAtEdges(drag, { within: () => (isOverMap(peek(drag.point$)) ? surface.getElement() : undefined) })
      if (!tavrikIsOnMobilePhone) return
      const follow = ({ y }: Point) => {
        if (y < upperEdge) isAway$.setValue(true)
        else if (y > innerHeight - lowerEdge) isAway$.setValue(false)
      }
      drag.scope.own(drag.point$.onChange(follow))
    },
    findTarget(row, point) {
      const canvas = surface.getElement()
      if (row.type !== 'entry' || !canvas || !isOverMap(point)) {
        host.target$.setValue(undefined)
        return undefined
      }
      const under = document.elementsFromPoint(point.x, point.y)
      const node = under.find(element => element.matches(nodeSelector))
      const root = under.find(element => element.matches('.tavrik-mindmap-view-v2__root'))
      host.target$.setValue(node ? idOfNode(node) : root && rootTarget)
      return {
        element: node ?? root ?? canvas,
        async onDrop() {
          const spot = surface.spotUnder(point)
          const place = { x: Math.round(spot.x - nodeWidth / 2), y: Math.round(spot.y - minNodeHeightPx / 2) }
          put(row.key, idOfNode(node) ?? (root && rootTarget), node || root ? undefined : place)
          if (tavrikIsOnMobilePhone) onClose()
        },
      }
    },
    onDrop: () => undefined,
    onEnd() {
      host.target$.setValue(undefined)
      isAway$.setValue(false)
    },
  })
  const makePrototype = ({ list, text: typed }: { list: List; text: string }): NewEntry => ({
    ...collection.getListEntryUpdateOrCreateParams({ text: typed, list, listElements: peek(listElements$) }),
    ...props.values(),
  })

  return () => (
    <div class={classes('tavrik-mindmap-view-v2__panel', isAway$.getValue() && 'tavrik-mindmap-view-v2__panel--away')}>
      <EntryPanel
        title={text('MINDMAP_VIEW.UNCONNECTED_ENTRIES.UNCONNECTED')}
        list$={list$}
        entries$={entries$}
        drags={drags}
        of="panel"
        onClose={onClose}
        renderTools={entry =>
          rights.canEdit$.getValue() && (
            <Button size="s" onPress={() => put(entry.uuid, rootTarget)}>
              {text('MINDMAP.PUT_ON')}
            </Button>
          )
        }
      >
        {rights.canCreate$.getValue() && (
          <AddItemControl list$={list$} createListEntryPrototype={makePrototype} isNewestFirst={false} />
        )}
      </EntryPanel>
    </div>
  )
})

const dockKey = 'mindmapUnconnectedEntries'

/**
 * At first it is open where all entries wait in it, and there is room: beside ideas it would take a quarter of their map.
 * On a phone it covers the map: there it opens anew. Where the map is shown by a link, that says whether it is open.
 */
export function followPanel(
  scope: Scope,
  entries$: Observable<readonly ListEntry[]>,
  nodes$: Observable<ReadonlyMap<unknown, unknown>>,
  isLoadingMore$: Observable<boolean>,
) {
  const docks = scope.service('TavrikUiDialogService')
  const { hasRoom$, measures } = roomForPanel(scope)
  const isAskedFor$ = ObservableValue(false)
  const isSheetOpen$ = ObservableValue(false)
  /** Decided once: an entry that is on its way to the map opens nothing. */
  const wasNeeded$ = ObservableValue<boolean | undefined>(undefined)
  scope.own(
    ObservableValue.stream([entries$, nodes$, isLoadingMore$], (entries, nodes, isLoadingMore) => {
      if (!isLoadingMore && peek(wasNeeded$) === undefined) wasNeeded$.setValue(entries.length > 0 && !nodes.size)
    }),
  )
  return {
    measures,
    isOpen(): boolean {
      if (tavrikIsOnMobilePhone) return isSheetOpen$.getValue()
      const { dockMode, isOpen, isSetByLink } = docks.getDockSettingsForKey(dockKey)
      const isOffered = wasNeeded$.getValue() === true && hasRoom$.getValue()
      const isWanted = isSetByLink || isAskedFor$.getValue() || isOffered
      return dockMode !== 'none' && isOpen === true && isWanted
    },
    set(isOpen: boolean): void {
      if (tavrikIsOnMobilePhone) {
        isSheetOpen$.setValue(isOpen)
        return
      }
      isAskedFor$.setValue(isOpen)
      docks.updateDockSettings({ key: dockKey, dockMode: 'innerLeft', isOpen })
    },
  }
}
