/** The entries that are not on the map. They are dragged onto a node, the root or the ground, and hang there. */
import { component, ObservableValue, type Point, peek, tavrikIsOnMobilePhone, text } from '#client/core'
import type { ListViewProps } from '#client/lists'
import { Button, classes, rowDrags, scrollAtEdges } from '#client/ui'
import { AddItemControl, type ColumnRow, EntryPanel } from '#client/viewModi/framework'
import type { NewEntry } from '#contract/entries'
import type { List } from '#contract/lists'
import { subentryKeysOf } from '#shared/entries/subentry-paths'
import { idOfNode, nodeSelector, rootTarget } from '../map/node-dragging'
import { leastNodeHeight, nodeWidth } from '../map/scene'
import type { Mindmap } from './mindmap-controller'

interface UnconnectedEntriesProps extends ListViewProps {
  mindmap: Mindmap
  onClose: () => void
}

/** In pixels, on a phone: so near to the top a finger sends the panel away, and so far from its foot it calls it back. */
const [upperEdge, lowerEdge] = [100, 50]

export const UnconnectedEntries = component<UnconnectedEntriesProps>('tavrikUnconnectedEntries', (props, scope) => {
  const { list$, listElements$, rights } = peek(props.context$)
  const { onClose } = props
  const mindmap = peek(props.mindmap$)
  const { surface, unconnected$, host, canDrag$ } = mindmap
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
        host.drags.pointAt(undefined)
        return undefined
      }
      const under = document.elementsFromPoint(point.x, point.y)
      const node = under.find(element => element.matches(nodeSelector))
      const root = under.find(element => element.matches('.tavrik-mindmap-view-v2__root'))
      host.drags.pointAt(node ? idOfNode(node) : root && rootTarget)
      return {
        element: node ?? root ?? canvas,
        async onDrop() {
          const spot = surface.spotUnder(point)
          const place = { x: Math.round(spot.x - nodeWidth / 2), y: Math.round(spot.y - leastNodeHeight / 2) }
          mindmap.settle(mindmap.hang(row.key, idOfNode(node), node || root ? undefined : place))
          if (tavrikIsOnMobilePhone) onClose()
        },
      }
    },
    onDrop: () => undefined,
    onEnd() {
      host.drags.pointAt(undefined)
      isAway$.setValue(false)
    },
  })
  const makePrototype = ({ list, text: typed }: { list: List; text: string }): NewEntry => ({
    ...collection.getListEntryUpdateOrCreateParams({ text: typed, list, listElements: peek(listElements$) }),
    [subentryKeysOf(peek(mindmap.element$)).connected]: false,
  })

  return () => (
    <div class={classes('tavrik-mindmap-view-v2__panel', isAway$.getValue() && 'tavrik-mindmap-view-v2__panel--away')}>
      <EntryPanel
        title={text('MINDMAP_VIEW.UNCONNECTED_ENTRIES.UNCONNECTED')}
        list$={list$}
        entries$={unconnected$}
        drags={drags}
        of="panel"
        onClose={onClose}
        renderTools={entry =>
          rights.canEdit$.getValue() && (
            <Button size="s" onPress={() => mindmap.settle(mindmap.hang(entry.uuid, undefined))}>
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
