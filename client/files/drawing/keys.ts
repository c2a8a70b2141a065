import type { Canvas, FabricObject } from 'fabric'
import { type Scope, uniqueName } from '#client/core'

interface Dependencies {
  undo(): void
  redo(): void
  removeActiveObject(): void
  getCanvas(): Canvas
  isTextbox(object: FabricObject | undefined): boolean
}

const minZoom = 0.1
const maxZoom = 20
const zoomStep = 0.1
const movePx = 5
const moves: Readonly<Record<string, readonly [x: number, y: number]>> = {
  ArrowUp: [0, -movePx],
  ArrowDown: [0, movePx],
  ArrowLeft: [-movePx, 0],
  ArrowRight: [movePx, 0],
}

/** The drawing's own keys, while no dialog above it has the keyboard. In a text that is being written all of them write. */
export function followKeys(scope: Scope, { undo, redo, removeActiveObject, getCanvas, isTextbox }: Dependencies): void {
  const events = scope.service('TavrikGlobalEventService')
  const shortcuts = scope.service('ShortcutService')
  const identifier = uniqueName('tavrik-ui-draw-logic')
  scope.own(
    events.requestExclusiveKeyListenerAccess(
      identifier,
      event => event instanceof KeyboardEvent && findAction(event) !== undefined,
    ),
  )

  const zoom = (change: number) => () => {
    const canvas = getCanvas()
    const next = Math.min(maxZoom, Math.max(minZoom, canvas.getZoom() + change))
    canvas.zoomToPoint(canvas.getCenterPoint(), next)
  }
  function move([x, y]: readonly [number, number], object: FabricObject): void {
    object.set({ left: object.left + x, top: object.top + y })
    object.setCoords()
    getCanvas().fire('object:modified', { target: object })
    getCanvas().requestRenderAll()
  }
  function findAction(event: KeyboardEvent): (() => void) | undefined {
    const object = getCanvas().getActiveObject()
    if (isTextbox(object) && (object as FabricObject & { isEditing?: boolean }).isEditing) return undefined
    if (shortcuts.isUndo(event)) return undo
    if (shortcuts.isRedo(event)) return redo
    if (event.ctrlKey || event.metaKey || event.altKey) return undefined
    if (event.key === '+' || event.key === '=') return zoom(zoomStep)
    if (event.key === '-') return zoom(-zoomStep)
    if (!object) return undefined
    const way = moves[event.key]
    if (way) return () => move(way, object)
    return event.key === 'Delete' || event.key === 'Backspace' ? removeActiveObject : undefined
  }
  scope.listen<KeyboardEvent>(window, 'keydown', event => {
    const action = events.hasKeyListenerAccess(identifier, event) ? findAction(event) : undefined
    if (!action) return
    event.preventDefault()
    action()
  })
}
