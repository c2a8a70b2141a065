/** The edge of the columns that stay in sight. Dragged along, it takes in more of them, or lets some go. */
import {
  component,
  listenDuringPress,
  ObservableValue,
  peek,
  type Scope,
  type Stop,
  tavrikIsOnMobile,
  text,
} from '#client/core'
import { pointIn } from './resizing'
import type { TableController } from './table-controller'

/** In pixels, to each side. */
const reach = 6

type FrozenEdge = ReturnType<typeof makeFrozenEdge>

export function makeFrozenEdge(scope: Scope, table: TableController) {
  const { scroller, columns$, frozenColumnCount$, heights, beside, saveSettings } = table
  /** How far down the pointer is while it is at the edge. */
  const pointerY$ = ObservableValue<number | null>(null)
  /** While the edge is dragged: so many columns would stay. */
  const tried$ = ObservableValue<number | null>(null)
  let grid: HTMLElement | undefined

  const countBefore = (x: number) =>
    peek(columns$).filter(({ width }, index) => scroller.getOffsetX(index) + width / 2 < x).length

  function press(event: PointerEvent): void {
    if (event.button !== 0 || !grid) return
    event.preventDefault()
    const element = grid
    const gesture = scope.child('frozen edge is dragged')
    gesture.own(() => {
      tried$.setValue(null)
      pointerY$.setValue(null)
    })
    scroller.scrollLeft$.setValue(0)
    tried$.setValue(peek(frozenColumnCount$))
    listenDuringPress<PointerEvent>(gesture, document, 'pointermove', moved =>
      tried$.setValue(countBefore(pointIn(element, moved).x)),
    )
    const cancel = (pressed: KeyboardEvent) => {
      if (pressed.key !== 'Escape') return
      pressed.stopPropagation()
      gesture.end()
    }
    gesture.listen(document, 'keydown', cancel, { capture: true })
    listenDuringPress(gesture, document, 'pointercancel', () => gesture.end())
    listenDuringPress(gesture, document, 'pointerup', () => {
      const frozenColumnCount = peek(tried$) ?? 0
      gesture.end()
      if (frozenColumnCount !== peek(frozenColumnCount$)) saveSettings({ frozenColumnCount })
    })
  }

  return {
    tried$: tried$.readOnly(),
    pointerY$: pointerY$.readOnly(),
    offset$: scope.ComputedObservableValue(() =>
      scroller.getOffsetX(tried$.getValue() ?? frozenColumnCount$.getValue()),
    ),
    press,
    /** For the table's scroll container. */
    watch(element: HTMLElement): Stop {
      grid = element
      // Fingers find it in the menu of a column.
      if (beside || tavrikIsOnMobile) return () => {}
      const life = scope.child('frozen edge')
      const around = element.parentElement ?? element
      const look = (event: PointerEvent) => {
        if (peek(tried$) !== null) return
        const { x, y } = pointIn(element, event)
        const isAtRow = y > heights.header && y < element.clientHeight - heights.header
        const isAtEdge = Math.abs(x - scroller.getOffsetX(peek(frozenColumnCount$))) <= reach
        pointerY$.setValue(isAtRow && isAtEdge && !event.buttons ? Math.round(y) : null)
      }
      life.listen(around, 'pointermove', look, { passive: true })
      life.listen(around, 'pointerleave', () => peek(tried$) === null && pointerY$.setValue(null))
      return () => life.end()
    },
  }
}

export const FrozenEdgeGrip = component<{ edge: FrozenEdge }>('tavrikTableViewFrozenEdge', ({ edge$ }) => {
  const { tried$, pointerY$, offset$, press } = peek(edge$)
  return () => {
    const y = pointerY$.getValue()
    if (y === null) return null
    const insetInlineStart = `${offset$.getValue()}px`
    return (
      <>
        {tried$.getValue() !== null && <span class="tavrik-table-view__edge" style={{ insetInlineStart }} />}
        <span
          class="tavrik-table-view__edge-grip"
          style={{ insetInlineStart, top: `${y}px` }}
          title={text('TABLE_VIEW.FREEZE')}
          onPointerDown={press}
        />
      </>
    )
  }
})
