import './float.css'
import type { ComponentChildren } from 'preact'
import { component, directive, ObservableValue, peek, tavrikIsOnMobilePhone, text } from '#client/core'
import type texts from '#localization/en/ui.float.json'
import { Button } from '../button/button'
import { focusedElement, returnFocus } from '../dialog/focus'
import { type Drag, type DragHandlers, dragging } from '../drag/dragging'
import { DragHandle } from '../drag/sortable'
import { classes } from '../styles/classes'
import { firstFrame, fitted, moved, resized } from './geometry'

interface FloatableModalProps {
  title: string
  children: ComponentChildren
  /** At first, and at least. They hear what people make of it. */
  width$?: ObservableValue<number>
  height$?: ObservableValue<number>
  /** Without it there is no such button. */
  onCloseButtonClicked?: () => void
}

declare module '#client/core' {
  interface Texts extends FloatTexts {}
}
type FloatTexts = typeof texts

/** In pixels, for each press of an arrow. */
const step = 20
const room = () => ({ width: innerWidth, height: innerHeight })

const Window = component<FloatableModalProps & { canClose: boolean }>('tavrikFloatableModal', (props, scope) => {
  const { title$, children$, width$, height$, canClose$, onCloseButtonClicked } = props
  const least = { width: peek(width$) ?? 500, height: peek(height$) ?? 400 }
  const frame$ = ObservableValue(firstFrame(least, room()))
  const focusedBefore = focusedElement()
  const isFullScreen$ = ObservableValue(tavrikIsOnMobilePhone)
  scope.listen(window, 'resize', () => frame$.setValue(fitted(peek(frame$), room())))
  scope.own(
    frame$.onChange(({ width, height }) => {
      width$.setValue(width)
      height$.setValue(height)
    }),
  )

  function start({ element, start, point$ }: Drag): DragHandlers {
    const before = peek(frame$)
    const isResizing = element.matches('.tavrik-floatable-modal__resize')
    return {
      onMove({ x, y }) {
        const by = { x: x - start.x, y: y - start.y }
        frame$.setValue(isResizing ? resized(before, by, least) : moved(before, by, room()))
      },
      onStep: ({ x, y }) => ({ x: peek(point$).x + x * step, y: peek(point$).y + y * step }),
      onDrop: () => {},
      onCancel: () => frame$.setValue(before),
    }
  }
  const draggable = (pressed: Element) =>
    peek(isFullScreen$) || pressed.closest('.ui-button')
      ? null
      : pressed.closest<HTMLElement>('.tavrik-floatable-modal__header, .tavrik-floatable-modal__resize')
  const drags = directive(dragging(scope, { draggable, start }), element => () => returnFocus(element, focusedBefore))

  return () => {
    const [title, isFullScreen, { top, left, width, height }] = [
      title$.getValue(),
      isFullScreen$.getValue(),
      frame$.getValue(),
    ]
    return (
      <section
        ref={drags}
        class={classes('tavrik-floatable-modal', isFullScreen && 'tavrik-floatable-modal--full')}
        style={isFullScreen ? undefined : `top: ${top}px; left: ${left}px; width: ${width}px; height: ${height}px`}
        aria-label={title}
      >
        <header class="tavrik-floatable-modal__header ui-bar ui-bar--line" data-drag-handle>
          {!isFullScreen && <DragHandle name={title} />}
          <h2 class="ui-bar__title ui-truncate" dir="auto">
            {title}
          </h2>
          <Button
            kind="quiet"
            class="ui-push"
            icon={isFullScreen ? 'arrows-diagonal-minimize-2' : 'arrows-diagonal'}
            label={text(isFullScreen ? 'UI.FLOAT.LEAVE_FULL_SCREEN' : 'UI.FLOAT.FULL_SCREEN')}
            onPress={() => isFullScreen$.setValue(!isFullScreen)}
          />
          {canClose$.getValue() && (
            <Button kind="quiet" icon="x" label={text('UI.FLOAT.CLOSE')} onPress={onCloseButtonClicked} />
          )}
        </header>
        <div class="tavrik-floatable-modal__content">{children$.getValue()}</div>
        {!isFullScreen && (
          <button
            type="button"
            class="tavrik-floatable-modal__resize"
            data-drag-handle
            aria-label={text('UI.FLOAT.RESIZE', { name: title })}
            aria-description={text('UI.DRAG.HOW')}
          />
        )}
      </section>
    )
  }
})

/**
 * A window above the page, such as for a meeting, while people go on working below it. They move it, resize it, or give
 * it the whole screen.
 */
export const FloatableModal = (props: FloatableModalProps) => (
  <Window {...props} canClose={props.onCloseButtonClicked !== undefined} />
)
