/** `tavrikWidgetGrid`: the widgets of a dashboard on twelve columns, moved by their headers and resized at a corner. */
import './widget.css'
import {
  component,
  directive,
  ObservableValue,
  observeSize,
  type Point,
  peek,
  tavrikIsOnMobile,
  text,
} from '#client/core'
import { type Drag, type DragHandlers, dragging, scrollAtEdges } from '#client/ui'
import type { WidgetArrangement } from './arrangement'
import { columnCount, fitRowHeight, heightOf, moveTile, rowHeight, type Tile, widen } from './grid-layout'
import { WidgetContainer } from './widget-container'
import type { Dashboard, WidgetRecord } from './widgets'

interface WidgetGridProps {
  arrangement: WidgetArrangement
  dashboard: Dashboard
  /** Widgets keep their places, and can still be changed themselves. */
  isFixed: boolean
  /** In pixels: of the part of the window that they are to fill. */
  windowHeight?: number
}

interface HeldWidget {
  uuid: string
  /** In pixels from its place, or more than its size. */
  by: Point
  isResized: boolean
}

/** In pixels. Narrower than this, the widgets stand below each other: see the styles. */
const minWidthPx = 640
/** Narrower than this, a small widget has no room for its title. */
const usualWidthPx = 800
const resizeClass = 'tavrik-widget-grid__resize'

export const WidgetGrid = component<WidgetGridProps>(
  'tavrikWidgetGrid',
  ({ arrangement$, dashboard$, isFixed$, windowHeight$ }, scope) => {
    const arrangement = peek(arrangement$)
    const dashboard = peek(dashboard$)
    const { widgets$, tiles$ } = arrangement
    const held$ = ObservableValue<HeldWidget | null>(null)
    /** Where all would stand if it was dropped now. */
    const planned$ = ObservableValue<readonly Tile[] | null>(null)
    const isSettled$ = ObservableValue(false)
    scope.after(0, () => isSettled$.setValue(true))
    const canMove = () => !tavrikIsOnMobile && dashboard.canEdit$.getValue() && !isFixed$.getValue()

    let grid: HTMLElement | undefined
    const isRightToLeft = () => grid !== undefined && getComputedStyle(grid).direction === 'rtl'

    function start(drag: Drag): DragHandlers | undefined {
      const slot = drag.element.closest<HTMLElement>('[widget-uuid]')
      const before = peek(tiles$)
      const tile = before.find(({ uuid }) => uuid === slot?.getAttribute('widget-uuid'))
      if (!slot || !tile || !grid || !canMove() || grid.clientWidth < minWidthPx) return undefined
      const isResized = drag.element.classList.contains(resizeClass)
      const column = grid.clientWidth / columnCount
      const forwards = isRightToLeft() ? -1 : 1
      const top = grid.getBoundingClientRect().top
      scrollAtEdges(drag, { direction: 'y' })
      let said = ''
      /** Where it would stand now, or how large it would be. */
      function tell({ x, y, w, h }: Tile): void {
        const place = isResized
          ? text('DOCUMENT.TABLE_SIZE', { rows: h, columns: w })
          : text('TABLE_EDITOR.CELL', { row: y + 1, column: x + 1 })
        if (place === said) return
        said = place
        drag.tell(place)
      }

      function show(by: Point): void {
        held$.setValue({ uuid: (tile as Tile).uuid, by, isResized })
        const columns = Math.round((by.x * forwards) / column)
        const rows = Math.round(by.y / peek(rowHeight$))
        const { x, y, w, h } = tile as Tile
        const moved = isResized
          ? { ...(tile as Tile), w: Math.min(Math.max(w + columns, 1), columnCount - x), h: Math.max(h + rows, 2) }
          : { ...(tile as Tile), x: x + columns, y: y + rows }
        const planned = moveTile(before, moved)
        planned$.setValue(planned)
        tell(planned.find(({ uuid }) => uuid === moved.uuid) ?? moved)
      }
      return {
        onMove({ x, y }) {
          // What scrolls moves the grid under the pointer.
          const scrolled = top - (grid as HTMLElement).getBoundingClientRect().top
          show({ x: x - drag.start.x, y: y - drag.start.y + scrolled })
        },
        onStep({ x, y }) {
          const point = peek(drag.point$)
          return { x: point.x + x * column, y: point.y + y * peek(rowHeight$) }
        },
        onDrop() {
          const planned = peek(planned$)
          if (planned) arrangement.place(planned)
        },
        settle() {
          held$.setValue(null)
          planned$.setValue(null)
        },
      }
    }
    const width$ = ObservableValue(usualWidthPx)
    // Where widgets can be moved, they stand as they are stored.
    const isWidened$ = scope.DistinctObservableValue(() => tavrikIsOnMobile && width$.getValue() < usualWidthPx)
    // Where one stands below the other, each has the height that it was given.
    const rowHeight$ = scope.DistinctObservableValue(() =>
      width$.getValue() < minWidthPx ? rowHeight : fitRowHeight(tiles$.getValue(), windowHeight$.getValue() ?? 0),
    )
    const takesGrid = directive((element: HTMLElement) => {
      grid = element
      return () => {
        grid = undefined
      }
    }, observeSize({ width$ }))
    const drags = directive(
      dragging(scope, {
        draggable: pressed =>
          canMove()
            ? (pressed.closest<HTMLElement>(`.${resizeClass}`) ??
              (pressed.closest('button:not([data-drag-handle]), input, [contenteditable]')
                ? null
                : pressed.closest<HTMLElement>('.tavrik-widget__header')))
            : null,
        start,
      }),
    )

    const placeOf = ({ x, y, w, h }: Tile) => ({
      insetInlineStart: `${(x / columnCount) * 100}%`,
      top: `${y * rowHeight$.getValue()}px`,
      width: `${(w / columnCount) * 100}%`,
      height: `${h * rowHeight$.getValue()}px`,
    })
    function heldPlaceOf(tile: Tile, { by, isResized }: HeldWidget) {
      const place = placeOf(tile)
      if (!isResized) return { ...place, transform: `translate(${by.x}px, ${by.y}px)` }
      const wider = by.x * (isRightToLeft() ? -1 : 1)
      return {
        ...place,
        width: `max(${100 / columnCount}%, calc(${place.width} + ${wider}px))`,
        height: `max(${2 * rowHeight$.getValue()}px, calc(${place.height} + ${by.y}px))`,
      }
    }

    return () => {
      const own = isWidened$.getValue() ? widen(tiles$.getValue()) : tiles$.getValue()
      const held = held$.getValue()
      const shown = planned$.getValue() ?? own
      const byUuid = new Map(widgets$.getValue().map(widget => [widget.uuid, widget]))
      const goal = held && shown.find(({ uuid }) => uuid === held.uuid)
      const isMovable = canMove()
      return (
        <div
          ref={takesGrid}
          class={`tavrik-widget-grid ${isSettled$.getValue() ? 'tavrik-widget-grid--settled' : ''} ${isMovable ? 'tavrik-widget-grid--movable' : ''}`}
          style={{ height: `${heightOf(shown, rowHeight$.getValue())}px` }}
        >
          <div ref={drags}>
            {goal && <div class="tavrik-widget-grid__goal" style={placeOf(goal)} />}
            {/* In reading order, so that Tab follows what people see. */}
            {own
              .toSorted((a, b) => a.y - b.y || a.x - b.x)
              .map(tile => {
                const widget = byUuid.get(tile.uuid) as WidgetRecord
                const isHeld = held?.uuid === tile.uuid
                const place = isHeld
                  ? heldPlaceOf(tile, held)
                  : placeOf(shown.find(({ uuid }) => uuid === tile.uuid) ?? tile)
                return (
                  <div
                    key={tile.uuid}
                    widget-uuid={tile.uuid}
                    class={`tavrik-widget-grid__slot ${isHeld ? 'tavrik-widget-grid__slot--held' : ''}`}
                    style={place}
                  >
                    <WidgetContainer
                      widget={widget}
                      dashboard={dashboard}
                      update={updates => arrangement.update(tile.uuid, updates)}
                      remove={() => arrangement.remove(tile.uuid)}
                    />
                    {isMovable && (
                      <button
                        type="button"
                        class={resizeClass}
                        data-drag-handle=""
                        aria-label={text('WIDGETS.RESIZE', { title: widget.title })}
                      />
                    )}
                  </div>
                )
              })}
          </div>
        </div>
      )
    }
  },
)
