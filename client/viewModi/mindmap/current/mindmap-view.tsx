/** The entries of a list as a mind map, with those beside it that are not on the map. */
import { carryOut, component, type Observable, peek, text } from '#client/core'
import { type ListViewProps, nameInSentence } from '#client/lists'
import { Button, classes, Loaded, type MenuItems, ResourceIcon } from '#client/ui'
import { foldAllItems } from '#client/viewModi/framework'
import { toValue } from '#shared/entries/rules'
import { subentryKeysOf } from '#shared/entries/subentry-paths'
import { MapCanvas } from '../map/map-canvas'
import { renderMapTools } from '../map/map-tools'
import { MapNavigator, type OverviewContext } from '../map/navigator'
import { rootTarget } from '../map/node-dragging'
import { openMapImage } from '../map/open-map-image'
import { followPanel, UnconnectedEntries } from '../map/unconnected-entries'
import { drawMapImage } from './map-image'
import { type Mindmap, makeMindmap } from './mindmap-controller'
import { listenForMindmapKeys } from './mindmap-shortcuts'
import { drawOverview, rootSize } from './renderer'

export const MindmapView = component<ListViewProps>('tavrikMindmapViewV2', ({ context$ }, scope) => {
  const context = peek(context$)
  const mindmap = makeMindmap(scope, context)
  return () => <Loaded of={mindmap.all.loading}>{() => <MindmapScreen context={context} mindmap={mindmap} />}</Loaded>
})

interface ScreenProps extends ListViewProps {
  mindmap: Mindmap
}

const MindmapScreen = component<ScreenProps>('tavrikMindmapScreen', (props, scope) => {
  const context = peek(props.context$)
  const mindmap = peek(props.mindmap$)
  const { list$, view } = context
  const { surface, host, nodes$, offsets$, colors$, folded$, unconnected$, all } = mindmap
  mindmap.followNodes()
  listenForMindmapKeys(scope, mindmap, context)

  const panel = followPanel(scope, unconnected$, nodes$, all.isLoadingMore$)

  const overview$: Observable<(given: OverviewContext) => void> = scope.ComputedObservableValue(() => {
    const map = {
      nodes: nodes$.getValue(),
      offsets: offsets$.getValue(),
      colors: colors$.getValue(),
      folded: folded$.getValue(),
      area: surface.area$.getValue(),
    }
    return ({ context: canvas, size, color }) => drawOverview(canvas, size, { ...map, rootColor: color })
  })

  function openExport(): void {
    const { getDisplayStringContainer } = scope.service('CollectionService')
    const list = peek(list$)
    const isMatch = peek(mindmap.isMatch$)
    const image = drawMapImage({
      nodes: new Map([...peek(nodes$)].filter(([, { entry }]) => isMatch(entry))),
      offsets: peek(offsets$),
      colors: peek(colors$),
      folded: peek(folded$),
      rootTitle: list.name,
      titleOf: ({ entry }) => getDisplayStringContainer(entry.displayString, entry.id, { list }).displayString,
    })
    openMapImage(scope, list.name, image)
  }

  const menuItems = (): MenuItems => [
    ...foldAllItems(mindmap.unfoldAll, mindmap.foldAll),
    peek(mindmap.canDrag$) && {
      title: text('MINDMAP.ARRANGE_ALL'),
      icon: 'binary-tree',
      onPress: () => mindmap.arrange(),
    },
    'line',
    { title: text('MINDMAP.EXPORT'), icon: 'photo-down', onPress: openExport },
  ]

  host.renderRoot = () => <MindmapRoot context={context} mindmap={mindmap} />

  return () => (
    <div class="tavrik-mindmap-view-v2 ui-split" ref={panel.measures}>
      {panel.isOpen() && (
        <UnconnectedEntries
          {...{ context, host }}
          entries$={unconnected$}
          canDrag$={mindmap.canDrag$}
          put={(uuid, target, place) => carryOut(mindmap.hang(uuid, target === rootTarget ? undefined : target, place))}
          values={() => toValue(subentryKeysOf(peek(mindmap.element$)).connected, false)}
          onClose={() => panel.set(false)}
        />
      )}
      <div class="tavrik-mindmap-view-v2__map">
        <MapCanvas host={host} label={view.name} />
        {renderMapTools({ panel, unconnected$, menuItems })}
        <MapNavigator surface={surface} overview$={overview$} />
      </div>
    </div>
  )
})

/** A box for the list, in the middle of the map. */
const MindmapRoot = component<ScreenProps>('tavrikMindmapRoot', props => {
  const { list$ } = peek(props.context$)
  const mindmap = peek(props.mindmap$)
  const { surface, host, nodes$, rights } = mindmap
  return () => {
    const { center, zoom } = surface.canvas$.getValue()
    const list = list$.getValue()
    const isEmpty = !nodes$.getValue().size
    const newEntry = text('CREATE_ENTRY', { entryName: nameInSentence(list, 1) })
    const style = {
      left: `${center.x}px`,
      top: `${center.y}px`,
      width: `${rootSize.width * zoom}px`,
      height: `${rootSize.height * zoom}px`,
    }
    return (
      <div
        class={classes(
          'tavrik-mindmap-view-v2__root',
          host.target$.getValue() === rootTarget && 'tavrik-mindmap-view-v2__node--target',
        )}
        style={style}
      >
        {zoom === 1 && <ResourceIcon resource={list} resourceType="list" />}
        <span class="ui-truncate" dir="auto">
          {list.name}
        </span>
        {rights.canCreate$.getValue() && (
          <span class="tavrik-mindmap-node__tools">
            <Button size="s" icon="plus" label={isEmpty ? undefined : newEntry} onPress={mindmap.addToRoot}>
              {isEmpty ? newEntry : undefined}
            </Button>
          </span>
        )}
      </div>
    )
  }
})
