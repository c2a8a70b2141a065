/** The ground of a mind map with the nodes that are in sight. It is held and moved by its ground, and zoomed. */
import './mindmap.css'
import { component, directive, ObservableValue, peek } from '#client/core'
import type { CardEvents } from '#client/lists/card'
import { classes, dragScrollable } from '#client/ui'
import { boxSelecting } from './box-selection'
import { creationDragging } from './creation-drags'
import type { MapHost } from './map-host'
import { MapNode } from './map-node'
import { idOfNode, nodeDragging, nodeSelector } from './node-dragging'
import type { NodeBox } from './scene'
import { endKeyOf } from './typing-ahead'

export const MapCanvas = component<{ host: MapHost; label: string }>('tavrikMindmapCanvas', (props, scope) => {
  const host = peek(props.host$)
  const { scene, surface, growth } = host
  const { zoom$ } = surface
  const inSight$ = scene.followSight(surface.sight$)
  const box$ = ObservableValue<NodeBox | undefined>(undefined)

  /** Whoever types in a title keeps it, wherever the map is scrolled to. */
  let letGo = () => {}
  const holdEdited = ({ detail, target }: CustomEvent<CardEvents['tavrik-badge-edit-status-changed']>) => {
    letGo()
    const id = detail.isEditing ? idOfNode(target as Element) : undefined
    letGo = id === undefined ? () => {} : scene.hold(id)
  }
  scope.own(() => letGo())

  const attach = directive(
    (element: HTMLElement) => surface.attach(element),
    dragScrollable(scope, { ignored: () => [nodeSelector, '.tavrik-mindmap-view-v2__root button'] }),
    nodeDragging(scope, host),
    (element: HTMLElement) =>
      host.pulling && creationDragging(scope, { scene, surface, growth, ...host.pulling })(element),
    (element: HTMLElement) =>
      host.selectBoxed && boxSelecting(scope, { scene, surface, box$, select: host.selectBoxed })(element),
    (element: HTMLElement) => {
      const life = scope.child('canvas')
      life.listen(element, 'tavrik-badge-edit-status-changed', holdEdited as never)
      life.listen<KeyboardEvent>(
        element,
        'keydown',
        event => {
          const target = event.target as HTMLElement
          const id = target.isContentEditable ? idOfNode(target) : undefined
          const key = id === undefined ? undefined : endKeyOf(event)
          if (id === undefined || !key || key === 'Escape') return
          event.preventDefault()
          event.stopPropagation()
          growth.start(id, key)
        },
        { capture: true },
      )
      life.listen<MouseEvent>(element, 'click', event => {
        const isOnGround = !(event.target as Element).closest(`${nodeSelector}, button`)
        // With Alt it ends a box, whose nodes stay selected.
        if (isOnGround && !event.defaultPrevented && !(event.altKey && host.selectBoxed)) host.selection.clear()
      })
      return () => life.end()
    },
  )

  return () => {
    const zoom = zoom$.getValue()
    const box = box$.getValue()
    return (
      <section
        class={classes('tavrik-mindmap-canvas ui-scroll', zoom !== 1 && 'tavrik-mindmap-canvas--zoomed')}
        // Places are counted from the left, whatever people read.
        dir="ltr"
        aria-label={props.label$.getValue()}
        style={{ '--tavrik-zoom': zoom }}
        ref={attach}
      >
        <div class="tavrik-mindmap-view-v2__canvas">
          {host.renderRoot?.()}
          {inSight$.getValue().map(id => (
            <MapNode key={id} host={host} id={id} />
          ))}
          {box && (
            <div
              class="tavrik-mindmap-canvas__box"
              style={{ left: `${box.x}px`, top: `${box.y}px`, width: `${box.width}px`, height: `${box.height}px` }}
            />
          )}
        </div>
      </section>
    )
  }
})
