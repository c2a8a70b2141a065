/** A mind map of the former kind, as it was drawn. It can be edited, and moved to the current kind for good. */
import { allIdOf, carryOut, component, type Observable, ObservableValue, peek, text } from '#client/core'
import { type ListViewProps, nameInSentence } from '#client/lists'
import { Button, Empty, isConfirmed, Loaded, type MenuItems } from '#client/ui'
import { drawMapImage } from '../current/map-image'
import { MapCanvas } from '../map/map-canvas'
import { listenForMapKeys } from '../map/map-keys'
import { renderMapTools } from '../map/map-tools'
import { MapNavigator, type OverviewContext } from '../map/navigator'
import { openMapImage } from '../map/open-map-image'
import type { MapNode } from '../map/scene'
import { followPanel, UnconnectedEntries } from '../map/unconnected-entries'
import { findColumns, findNextInColumns } from './find-next'
import { type FormerMindmap, makeFormerMindmap } from './former-map'

export const FormerMindmapView = component<ListViewProps>('tavrikMindmapView', ({ context$ }, scope) => {
  const context = peek(context$)
  const mindmap = makeFormerMindmap(scope, context)
  const { isUnreadable$, all } = mindmap
  return () =>
    isUnreadable$.getValue() ? (
      <Empty
        icon="refresh-alert"
        title={text('MINDMAP.FORMER.UNREADABLE')}
        text={text('MINDMAP.FORMER.NOT_OVERWRITTEN')}
        role="alert"
      />
    ) : (
      <Loaded of={all.loading}>{() => <FormerScreen context={context} mindmap={mindmap} />}</Loaded>
    )
})

interface ScreenProps extends ListViewProps {
  mindmap: FormerMindmap
}

const FormerScreen = component<ScreenProps>('tavrikFormerMindmapScreen', (props, scope) => {
  const context = peek(props.context$)
  const mindmap = peek(props.mindmap$)
  const { list$, rights, view } = context
  const { surface, host, nodes$, offsets$, folded$, drawn$, root$, unconnected$, all } = mindmap
  const store = scope.service('TavrikStore')
  const urls = scope.service('TavrikUrlService')
  const panel = followPanel(scope, unconnected$, nodes$, all.isLoadingMore$)

  const visited = new Map<number, string>()
  listenForMapKeys(scope, context, host, {
    findNext(pivot, direction) {
      const nodes = peek(nodes$)
      const offsets = peek(offsets$)
      const folded = peek(folded$)
      const next = findNextInColumns({ nodes, offsets, folded, pivot, direction, visited })
      if (next) visited.set(findColumns(nodes, offsets).get(next.id) ?? 0, next.id)
      return next
    },
    isMatch: () => true,
    canMove: () => peek(rights.canEdit$),
    move: (id, by) => peek(root$)?.id !== id && mindmap.move(id, by),
    saveMoves: mindmap.saveMoves,
    // Towards the parent it closes.
    fold: (id, direction) => mindmap.setFolded(id, direction * (peek(offsets$)[id]?.x ?? 0) < 0),
    remove: nodes => carryOut(mindmap.remove(nodes)),
  })

  const overview$: Observable<(given: OverviewContext) => void> = scope.ComputedObservableValue(() => {
    const nodes = nodes$.getValue()
    const offsets = offsets$.getValue()
    const folded = folded$.getValue()
    const drawn = drawn$.getValue()
    const area = surface.area$.getValue()
    return ({ context: canvas, size, color }) => {
      const middle = { x: size.width / 2, y: size.height / 2 }
      canvas.clearRect(0, 0, size.width, size.height)
      canvas.lineWidth = 1.8
      const points = new Map([...nodes.values()].slice(0, 1).map(({ id }) => [id, middle]))
      for (const { id, parentId = '' } of nodes.values()) {
        const from = folded.has(parentId) ? undefined : points.get(parentId)
        const offset = offsets[id]
        if (!from || !offset) continue
        const to = {
          x: from.x + (offset.x * size.width) / area.width,
          y: from.y + (offset.y * size.height) / area.height,
        }
        points.set(id, to)
        canvas.strokeStyle = drawn.get(id)?.branchColor ?? color
        canvas.beginPath()
        canvas.moveTo(from.x, from.y)
        canvas.lineTo(to.x, to.y)
        canvas.stroke()
      }
      canvas.fillStyle = color
      canvas.fillRect(middle.x - 4, middle.y - 2, 8, 4)
    }
  })

  function openExport(): void {
    const { getDisplayStringContainer } = scope.service('CollectionService')
    const list = peek(list$)
    const drawn = peek(drawn$)
    const root = peek(root$)
    const titleOf = ({ entry }: MapNode) =>
      getDisplayStringContainer(entry.displayString, entry.id, { list }).displayString
    if (!root) return
    // The root's own box is the middle of the picture. Folded branches are drawn, too.
    const nodes = [...peek(nodes$).values()].slice(1).map(node => ({
      ...node,
      path: node.path.slice(1),
      parentId: node.parentId === root.id ? undefined : node.parentId,
    }))
    const colors = nodes.flatMap(({ id, path }) => (path.length ? [] : [[id, drawn.get(id)?.branchColor ?? '#000000']]))
    const image = drawMapImage({
      offsets: peek(offsets$),
      folded: new Set(),
      titleOf,
      nodes: new Map(nodes.map(node => [node.id, node])),
      colors: Object.fromEntries(colors),
      rootTitle: titleOf(root),
    })
    openMapImage(scope, list.name, image)
  }

  /** What is drawn while the server moves the map would be lost. */
  const isLeaving$ = ObservableValue(false)
  /** The server makes a tree of the drawing. There is no way back, so people are asked. */
  async function migrate(): Promise<void> {
    const settings = view.getSettings()
    if (settings.selectedHierarchyListElementId === undefined) {
      view.extendSettings({ selectedHierarchyListElementId: peek(mindmap.element$).id })
      await view.save({ addToUndoStack: false })
    }
    const question = scope.service('TavrikConfirmService').confirm({
      title: text('MINDMAP.MIGRATE.TITLE'),
      text: text('MINDMAP.MIGRATE.TEXT'),
      okButtonText: text('MINDMAP.MIGRATE.CONFIRM'),
      okButtonClass: 'tavrik-button--primary',
    })
    if (!(await isConfirmed(question))) return
    const listId = peek(list$).id
    isLeaving$.setValue(true)
    try {
      const { mindmapView } = await store.dispatch(store.listView({ listId, uuid: view.uuid }).migrateMindmap({}), {
        addToUndoStack: false,
      })
      await urls.reloadListViewState({ listShortId: peek(list$).shortId as string, viewShortId: allIdOf(mindmapView) })
    } finally {
      isLeaving$.setValue(false)
    }
  }

  const menuItems = (): MenuItems => [
    nodes$.getValue().size > 0 && { title: text('MINDMAP.EXPORT'), icon: 'photo-down', onPress: openExport },
    peek(rights.canEdit$) && {
      title: text('MINDMAP.MIGRATE'),
      icon: 'arrow-big-right-lines',
      hasMore: true,
      onPress: () => carryOut(migrate()),
    },
  ]

  const renderEmpty = () => {
    const name = nameInSentence(list$.getValue(), 1)
    const canAdd = mindmap.canAdd$.getValue()
    return (
      <Empty
        icon="affiliate"
        title={text('MINDMAP.FORMER.EMPTY')}
        text={canAdd ? text('MINDMAP.FORMER.EMPTY_TEXT', { name }) : undefined}
      >
        {canAdd && (
          <Button kind="primary" icon="plus" onPress={mindmap.addToRoot}>
            {text('CREATE_ENTRY', { entryName: name })}
          </Button>
        )}
      </Empty>
    )
  }

  return () => (
    <div class="tavrik-mindmap-view tavrik-mindmap-view-v2 ui-split" ref={panel.measures} inert={isLeaving$.getValue()}>
      {panel.isOpen() && (
        <UnconnectedEntries
          {...{ context, host }}
          entries$={unconnected$}
          canDrag$={rights.canEdit$}
          put={mindmap.put}
          values={() => ({})}
          onClose={() => panel.set(false)}
        />
      )}
      <div class="tavrik-mindmap-view-v2__map">
        <MapCanvas host={host} label={view.name} />
        {!nodes$.getValue().size && <div class="tavrik-mindmap-view-initial-dropzone">{renderEmpty()}</div>}
        {renderMapTools({ panel, unconnected$, menuItems })}
        <MapNavigator surface={surface} overview$={overview$} />
      </div>
    </div>
  )
})
