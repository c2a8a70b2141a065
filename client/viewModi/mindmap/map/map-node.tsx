/** One node of a mind map: its card, the line to its parent, and what can be done beside it. */
import {
  component,
  directive,
  type Observable,
  observeSize,
  type Point,
  peek,
  tavrikIsOnMobile,
  text,
} from '#client/core'
import { EntryCard } from '#client/lists/card'
import { Button, classes } from '#client/ui'
import type { ListEntry } from '#contract/entries'
import type { MapHost } from './map-host'
import { type MapNode as Node, usualOffset } from './scene'

interface MapNodeProps {
  host: MapHost
  id: string
}

export const MapNode = component<MapNodeProps>('tavrikMindmapNode', ({ host$, id$ }, scope) => {
  const host = peek(host$)
  const id = peek(id$)
  const { scene, surface } = host
  const { zoom$, canvas$ } = surface
  /** It may have left the map, and still be here for a moment. */
  let last = peek(scene.nodes$).get(id) as Node
  const node$ = scope.ComputedObservableValue(() => {
    last = scene.nodes$.getValue().get(id) ?? last
    return last
  })
  const entry$: Observable<ListEntry> = scope.ComputedObservableValue(() => node$.getValue().entry)
  const place$ = scope.DistinctObservableValue(() => {
    const { center, zoom } = canvas$.getValue()
    const spot: Point = scene.spots$.getValue().get(id) ?? usualOffset
    return {
      left: center.x + Math.round(spot.x * zoom),
      top: center.y + Math.round(spot.y * zoom),
      isRight: spot.x > 0,
    }
  })
  const line$ = scope.ComputedObservableValue(() => host.lineOf(node$.getValue()))
  const sprout$ = scope.ComputedObservableValue(() => {
    const sprout = host.pulling?.sprout$.getValue()
    return sprout?.parent === id ? host.pulling?.lineOf(sprout) : undefined
  })
  const isFolded$ = scope.ComputedObservableValue(() => scene.folded$.getValue().has(id))
  const isTarget$ = scope.ComputedObservableValue(() => host.target$.getValue() === id)
  const isMatch$ = scope.ComputedObservableValue(() => host.isMatch$.getValue()(entry$.getValue()))
  const measures = directive(
    observeSize({}, ({ height }) => peek(zoom$) === 1 && height > 0 && scene.setHeight(id, Math.round(height))),
  )

  const renderTools = (node: Node) => {
    const count = node.children.length
    const isFolded = isFolded$.getValue()
    const name = entry$.getValue().displayString ?? ''
    return (
      <span class="tavrik-mindmap-node__tools">
        {count > 0 && (host.canFold?.(node) ?? true) && (
          <Button
            size="s"
            class={classes('tavrik-mindmap-node__fold', isFolded && 'tavrik-mindmap-node__fold--folded')}
            icon={isFolded ? undefined : 'minus'}
            aria-expanded={!isFolded}
            aria-label={text(isFolded ? 'MINDMAP.UNFOLD' : 'MINDMAP.FOLD', { name, count })}
            onPress={() => host.toggleFold(id)}
          >
            {isFolded ? count : undefined}
          </Button>
        )}
        {host.canAdd$.getValue() && (
          <Button
            size="s"
            class="tavrik-mindmap-node__add"
            icon="plus"
            label={text('MINDMAP.ADD_BELOW', { name })}
            onPress={() => host.growth.start(id, 'Tab')}
          />
        )}
      </span>
    )
  }

  return () => {
    const zoom = zoom$.getValue()
    const { left, top, isRight } = place$.getValue()
    const node = node$.getValue()
    const line = line$.getValue()
    const isFull = zoom === 1
    const look = host.look$.getValue()
    return (
      <div
        ref={measures}
        class={classes(
          'tavrik-mindmap-view-v2__node',
          `tavrik-mindmap-view-v2__node--${isRight ? 'right' : 'left'}`,
          !isMatch$.getValue() && 'tavrik-mindmap-view-v2__node--does-not-match-filter',
          isTarget$.getValue() && 'tavrik-mindmap-view-v2__node--target',
        )}
        node-id={id}
        data-color={host.colorOf(node)}
        style={{
          left: `${left}px`,
          top: `${top}px`,
          '--tavrik-lighter': `${host.lighterBy(node)}%`,
          '--tavrik-line': `${host.lineWidthOf(node) * zoom}px`,
        }}
      >
        {sprout$.getValue() && (
          <svg class="tavrik-mindmap-node__line tavrik-mindmap-node__line--sprout" aria-hidden="true">
            <path d={sprout$.getValue()} />
          </svg>
        )}
        {line && (
          <svg
            class={classes('tavrik-mindmap-node__line', host.linesBeginOnTop && 'tavrik-mindmap-node__line--from-top')}
            aria-hidden="true"
          >
            <path d={line} />
          </svg>
        )}
        <EntryCard
          list$={host.list$}
          entry$={entry$}
          maxListElements={isFull ? look.maxListElements : 1}
          imagePosition={isFull ? look.imagePosition : 'none'}
          checkboxPosition={isFull ? undefined : 'none'}
          additionalControls={() => host.getMenuItems(peek(node$))}
        />
        {(isFull || !tavrikIsOnMobile) && renderTools(node)}
      </div>
    )
  }
})
