/** The whole mind map in small, with a frame around what is in sight. The frame moves the map, the slider zooms it. */
import {
  component,
  directive,
  listenDuringPress,
  type Observable,
  ObservableValue,
  peek,
  tavrikIsOnMobilePhone,
  text,
} from '#client/core'
import { Button, Slider } from '#client/ui'
import type { Surface } from './surface'

export interface OverviewContext {
  context: CanvasRenderingContext2D
  size: { width: number; height: number }
  /** The colour of texts here. */
  color: string
}

interface NavigatorProps {
  surface: Surface
  /** Draws the map. It follows what this reads. */
  overview$: Observable<(given: OverviewContext) => void>
}

const size = { width: 200, height: 100 }

export const MapNavigator = component<NavigatorProps>('tavrikMindmapNavigator', ({ surface$, overview$ }, scope) => {
  const surface = peek(surface$)
  const { zoom$, area$, sight$, isWholeInSight$, limits } = surface

  function paint(canvas: HTMLCanvasElement) {
    const life = scope.child('overview')
    const density = devicePixelRatio
    canvas.width = size.width * density
    canvas.height = size.height * density
    const context = canvas.getContext('2d')
    let isAsked = false
    const draw = () => {
      isAsked = false
      if (!context || life.isEnded) return
      context.setTransform(density, 0, 0, density, 0, 0)
      peek(overview$)({ context, size, color: getComputedStyle(canvas).color })
    }
    // Whatever changes in a burst is drawn once, when the page has time.
    const ask = () => {
      if (isAsked) return
      isAsked = true
      if (typeof requestIdleCallback === 'function') requestIdleCallback(draw, { timeout: 500 })
      else life.after(50, draw)
    }
    life.own(overview$.stream(ask))
    return () => life.end()
  }

  // ---- The frame
  const perUnit = () => ({ x: size.width / area$.getValue().width, y: size.height / area$.getValue().height })
  const frame$ = scope.DistinctObservableValue(() => {
    const { x, y, width, height } = sight$.getValue()
    const scale = perUnit()
    const root = surface.root
    return {
      left: `${Math.round((x - root.width / 2) * scale.x + size.width / 2)}px`,
      top: `${Math.round((y - root.height / 2) * scale.y + size.height / 2)}px`,
      width: `${Math.round(width * scale.x)}px`,
      height: `${Math.round(height * scale.y)}px`,
    }
  })

  function press(event: PointerEvent): void {
    if (event.button !== 0) return
    event.preventDefault()
    surface.stop()
    const before = surface.getMiddle()
    const { left, top } = (event.currentTarget as Element).getBoundingClientRect()
    const scale = perUnit()
    const root = surface.root
    const isOnFrame = (event.target as Element).matches('.tavrik-mindmap-navigator__frame')
    const start = isOnFrame
      ? before
      : {
          x: (event.clientX - left - size.width / 2) / scale.x + root.width / 2,
          y: (event.clientY - top - size.height / 2) / scale.y + root.height / 2,
        }
    surface.showInMiddle(start)
    const drag = scope.child('navigator')
    listenDuringPress<PointerEvent>(drag, window, 'pointermove', ({ clientX, clientY }) =>
      surface.showInMiddle({
        x: start.x + (clientX - event.clientX) / scale.x,
        y: start.y + (clientY - event.clientY) / scale.y,
      }),
    )
    for (const type of ['pointerup', 'pointercancel']) listenDuringPress(drag, window, type, () => drag.end())
    listenDuringPress<KeyboardEvent>(
      drag,
      window,
      'keydown',
      pressed => {
        if (pressed.key !== 'Escape') return
        pressed.preventDefault()
        pressed.stopPropagation()
        surface.showInMiddle(before)
        drag.end()
      },
      { capture: true },
    )
  }

  // ---- The slider counts doublings: full size stands in its middle.
  const level$ = ObservableValue(Math.log2(peek(zoom$)))
  scope.own(zoom$.onChange(zoom => Math.abs(2 ** peek(level$) - zoom) > 0.001 && level$.setValue(Math.log2(zoom))))
  scope.own(level$.onChange(level => Math.abs(2 ** level - peek(zoom$)) > 0.001 && surface.setZoom(2 ** level)))
  const painting = directive(paint)

  return () => {
    const zoom = zoom$.getValue()
    const percent = `${Math.round(zoom * 100)}%`
    return (
      <div class="tavrik-mindmap-navigator">
        {/* It would say nothing new, and cover a part of what it shows. */}
        {!tavrikIsOnMobilePhone && !isWholeInSight$.getValue() && (
          <div class="tavrik-mindmap-navigator__map" aria-hidden="true" onPointerDown={press}>
            <canvas class="tavrik-mindmap-view-v2__navigator-canvas" ref={painting} />
            <div class="tavrik-mindmap-navigator__frame" style={frame$.getValue()} />
          </div>
        )}
        <div class="ui-bar">
          <Button
            kind="quiet"
            size="s"
            icon="minus"
            label={text('MINDMAP.ZOOM_OUT')}
            repeats
            keys="-"
            disabled={zoom <= limits.least}
            onPress={surface.zoomOut}
          />
          {!tavrikIsOnMobilePhone && (
            <Slider
              label={text('MINDMAP.ZOOM')}
              value$={level$}
              min={Math.log2(limits.least)}
              max={Math.log2(limits.most)}
            />
          )}
          <Button
            kind="quiet"
            size="s"
            icon="plus"
            label={text('MINDMAP.ZOOM_IN')}
            repeats
            keys="+"
            disabled={zoom >= limits.most}
            onPress={surface.zoomIn}
          />
          <Button
            kind="quiet"
            size="s"
            class="tavrik-mindmap-navigator__percent"
            aria-label={text('MINDMAP.FULL_SIZE', { percent })}
            onPress={() => surface.setZoom(1)}
          >
            {percent}
          </Button>
          <Button
            kind="quiet"
            size="s"
            icon="focus-centered"
            label={text('MINDMAP.CENTER')}
            onPress={() => void surface.center(300)}
          />
        </div>
      </div>
    )
  }
})
