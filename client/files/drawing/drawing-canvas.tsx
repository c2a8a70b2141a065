import './drawing.css'
import { component, directive, ObservableValue, peek, tavrikIsOnMobile } from '#client/core'
import { CustomCursor, classes } from '#client/ui'
import type { DrawingLogic } from './drawing-logic'

interface DrawingCanvasProps {
  drawingLogic: DrawingLogic
  /** By its right and lower edge. */
  isResizable?: boolean
}
type Axis = 'x' | 'y'

const minSidePx = 10
/** A thinner line is seen where the pointer is. */
const widthWithCursor = 5

/** Where a drawing is made. Starts it as soon as it stands on the page. */
export const DrawingCanvas = component<DrawingCanvasProps>(
  'tavrikUiDrawingCanvas',
  ({ drawingLogic$, isResizable$ }, scope) => {
    const logic = peek(drawingLogic$)
    const { mode$, lineWidth$, canvasWidth$, canvasHeight$, modi } = logic
    const hovered$ = ObservableValue<readonly Axis[]>([])
    const canvas = { current: null as HTMLCanvasElement | null }
    const canResize = () => isResizable$.getValue() === true && !tavrikIsOnMobile
    const hasScrollMode = modi.some(({ id }) => id === 'TOUCH_SCROLL')

    const start = directive<HTMLElement>(container => {
      if (canvas.current) void logic.initialize(canvas.current, container)
      return undefined
    })
    const showsCursor = () =>
      !tavrikIsOnMobile &&
      !hovered$.getValue().length &&
      mode$.getValue() === 'DRAWING' &&
      lineWidth$.getValue() > widthWithCursor

    /** The drawing lies in the middle: it grows on both sides by what the pointer has moved. */
    function resize(axis: Axis, event: PointerEvent): void {
      const size$ = axis === 'x' ? canvasWidth$ : canvasHeight$
      const read = (moved: PointerEvent) => (axis === 'x' ? moved.clientX : moved.clientY)
      const from = read(event)
      const size = peek(size$) ?? 0
      const life = scope.child('resize')
      event.preventDefault()
      life.listen<PointerEvent>(document, 'pointermove', moved =>
        size$.setValue(Math.max(minSidePx, size + 2 * (read(moved) - from))),
      )
      life.listen(document, 'pointerup', () => life.end())
    }
    const edge = (axis: Axis) => (
      <span
        class={`tavrik-drawing__edge tavrik-drawing__edge--${axis}`}
        onPointerEnter={() => hovered$.setValue([...peek(hovered$), axis])}
        onPointerLeave={() => hovered$.setValue(peek(hovered$).filter(each => each !== axis))}
        onPointerDown={event => resize(axis, event)}
      />
    )

    return () => {
      const mode = mode$.getValue()
      const size = `${lineWidth$.getValue()}px`
      return (
        // biome-ignore lint/a11y/noStaticElementInteractions: a drawing is made with a pointer
        // biome-ignore lint/a11y/useKeyWithClickEvents: a press beside what is selected only ends the selection
        <div
          ref={start}
          class={classes('tavrik-drawing__container', showsCursor() && 'tavrik-drawing__container--with-cursor')}
          style={hasScrollMode ? { overflow: mode === 'TOUCH_SCROLL' ? 'auto' : 'hidden' } : undefined}
          onClick={event =>
            event.target === event.currentTarget && peek(logic.activeObject$) && logic.discardActiveObject()
          }
        >
          <div class="tavrik-drawing__sheet" style={{ pointerEvents: mode === 'TOUCH_SCROLL' ? 'none' : undefined }}>
            {/* The library puts a box and a second canvas around it. */}
            <span class="tavrik-drawing__canvas">
              <canvas ref={canvas} />
            </span>
            {canResize() && edge('x')}
            {canResize() && edge('y')}
          </div>
          {showsCursor() && (
            <CustomCursor>
              <div class="tavrik-drawing__cursor" style={{ width: size, height: size }} />
            </CustomCursor>
          )}
        </div>
      )
    }
  },
)
