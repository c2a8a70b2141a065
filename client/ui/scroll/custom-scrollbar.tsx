import './custom-scrollbar.css'
import {
  component,
  listenDuringPress,
  type Observable,
  type ObservableValue,
  peek,
  tavrikIsOnMobile,
} from '#client/core'
import { handleOf, offsetAfterDrag, offsetAtPointer } from './scrollbar-handle'

interface CustomScrollbarProps {
  axis: 'x' | 'y'
  /** The position that it shows and moves: that of `customScrolling` on the same content. */
  offset$: ObservableValue<number>
  viewportSize$: Observable<number>
  canvasSize$: Observable<number>
  /** The position counts from the far end. */
  scrollOffsetIsReversed?: boolean
}

/** For content that a model scrolls: it has no scrollbar of its own. */
export const CustomScrollbar = component<CustomScrollbarProps>('tavrikCustomScrollbar', (props, scope) => {
  const { viewportSize$, canvasSize$, scrollOffsetIsReversed$ } = props
  const offset$ = props.offset$ as ObservableValue<number>
  const isAcross = peek(props.axis$) === 'x'

  function press(event: MouseEvent): void {
    const track = event.currentTarget as HTMLElement
    const length = isAcross ? track.clientWidth : track.clientHeight
    const pointerOf = ({ clientX, clientY }: MouseEvent) => (isAcross ? clientX : clientY)
    event.preventDefault()
    if (event.target === track) {
      const { left, top } = track.getBoundingClientRect()
      offset$.setValue(offsetAtPointer(length, peek(canvasSize$), pointerOf(event) - (isAcross ? left : top)))
      return
    }
    const start = { at: pointerOf(event), scrollOffset: peek(offset$) }
    const drag = scope.child('drag')
    listenDuringPress<MouseEvent>(drag, document, 'mousemove', moved =>
      offset$.setValue(offsetAfterDrag(length, peek(canvasSize$), start, pointerOf(moved))),
    )
    listenDuringPress(drag, document, 'mouseup', () => drag.end())
  }

  return () => {
    const track = { viewportSize: viewportSize$.getValue(), canvasSize: canvasSize$.getValue() }
    const { size, offset } = handleOf(track, offset$.getValue(), scrollOffsetIsReversed$.getValue())
    const style = isAcross
      ? { width: `${size}px`, transform: `translateX(${offset}px)` }
      : { height: `${size}px`, transform: `translateY(${offset}px)` }
    return (
      // The wheel and the keys scroll the same content: this is for the mouse alone.
      <div
        class={`tavrik-custom-scrollbar tavrik-custom-scrollbar--${isAcross ? 'x' : 'y'}`}
        aria-hidden="true"
        hidden={track.canvasSize <= track.viewportSize}
        onMouseDown={tavrikIsOnMobile ? undefined : press}
      >
        <div class="tavrik-custom-scrollbar__handle" style={style} />
      </div>
    )
  }
})
