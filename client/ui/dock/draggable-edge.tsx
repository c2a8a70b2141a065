import './draggable-edge.css'
import { component, listenDuringPress, type Scope, text } from '#client/core'

type Side = 'left' | 'right' | 'top' | 'bottom'

interface DraggableEdgeProps {
  /** Of the box whose size it changes. */
  position: Side
  getCurrentSize: () => number
  /** In pixels. They are asked when a drag begins. */
  getMinSize: () => number
  getMaxSize: () => number
  onSizeChanged: (size: number) => void
  onResizeStart?: () => void
  onResizeEnd?: () => void
}

/** In pixels, for each press of an arrow. */
const step = 20
const arrows: Partial<Record<string, readonly [Side, Side]>> = {
  ArrowLeft: ['left', 'right'],
  ArrowRight: ['right', 'left'],
  ArrowUp: ['top', 'bottom'],
  ArrowDown: ['bottom', 'top'],
}

/** The edge of a box that people drag to make it larger or smaller. With the focus on it the arrows do the same. */
export const DraggableEdge = component<DraggableEdgeProps>('tavrikDraggableEdge', (props, scope) => {
  const { position$, getCurrentSize, getMinSize, getMaxSize, onSizeChanged, onResizeStart, onResizeEnd } = props
  const { isRightClick } = scope.service('TavrikGlobalEventService')
  let drag: Scope | undefined

  const within = (size: number) => Math.min(Math.max(size, getMinSize()), getMaxSize())

  function begin(press: PointerEvent): void {
    if (drag || isRightClick(press)) return
    press.preventDefault()
    const side = position$.getValue()
    const size = getCurrentSize()
    const min = getMinSize()
    const max = getMaxSize()
    const gain = (event: MouseEvent) => {
      const x = event.clientX - press.clientX
      const y = event.clientY - press.clientY
      return { left: -x, right: x, top: -y, bottom: y }[side]
    }
    drag = scope.child('drag')
    // Nothing gets selected on the way, wherever the pointer goes.
    document.body.classList.add('unselectable--forced')
    drag.own(() => {
      drag = undefined
      document.body.classList.remove('unselectable--forced')
      onResizeEnd()
    })
    listenDuringPress<MouseEvent>(drag, document, 'pointermove', event =>
      onSizeChanged(Math.min(Math.max(size + gain(event), min), max)),
    )
    for (const type of ['pointerup', 'pointercancel']) listenDuringPress(drag, document, type, () => drag?.end())
    onResizeStart()
  }

  function pressKey(event: KeyboardEvent): void {
    const [larger, smaller] = arrows[event.key] ?? []
    const side = position$.getValue()
    if (side !== larger && side !== smaller) return
    event.preventDefault()
    onSizeChanged(within(getCurrentSize() + (side === larger ? step : -step)))
  }

  return () => {
    const side = position$.getValue()
    const isUpright = side === 'left' || side === 'right'
    return (
      // biome-ignore lint/a11y/useSemanticElements: a rule can't be dragged
      <div
        role="separator"
        tabIndex={0}
        aria-label={text('UI.DOCK.RESIZE')}
        aria-orientation={isUpright ? 'vertical' : 'horizontal'}
        aria-valuenow={getCurrentSize()}
        class={`tavrik-draggable-edge tavrik-draggable-edge--${isUpright ? 'x' : 'y'} tavrik-draggable-edge--${side}`}
        onPointerDown={begin}
        onKeyDown={pressKey}
      />
    )
  }
})
