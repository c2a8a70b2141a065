/**
 * What pointers do to a timeline: bars are moved and stretched, dependencies pulled from one to another, and a press on
 * an empty row gives its entry that day.
 */
import { clamp } from 'es-toolkit'
import { getValueText } from '#client/controls'
import { carryOut, type ObservableValue, peek, type Scope, type Stop, text } from '#client/core'
import { announce, type Drag, type DragHandlers, dragAndDropScroll, dragging } from '#client/ui'
import type { TableController } from '#client/viewModi/table'
import type { ListEntry } from '#contract/entries'
import type { DependencyDrag } from './dependency-arrows'
import type { DragMode, GanttController } from './gantt-controller'

/** The day and the row below the pointer. */
export interface HoveredCell {
  uuid: string
  hasDate: boolean
  day: number
  /** On the canvas. */
  x: number
  top: number
}

interface PointerInputs {
  gantt: GanttController
  table: TableController
  hovered$: ObservableValue<HoveredCell | null>
  pulled$: ObservableValue<DependencyDrag | null>
}

/** In pixels: closer to where it began, a drag has gone nowhere. */
const jitter = 5
/**
 * In pixels, from each side; and how many of them pass in a second for each one further out, up to the farthest. On a
 * phone the days have so little room that both edges are narrower: most of it is there for moving within sight. The days
 * begin to pass slowly: whoever moves a bar by a day or two close to an edge does not mean the next months.
 */
const edge = { width: 30, mostOfRoom: 1 / 6, speed: 12, farthest: 60, fullAfterMs: 2000 }

const round: Readonly<Record<DragMode, (days: number) => number>> = {
  both: Math.round,
  startDate: Math.floor,
  endDate: Math.ceil,
}

/** For the element over the rows, beside the columns. */
export const pointers =
  (scope: Scope, { gantt, table, hovered$, pulled$ }: PointerInputs) =>
  (body: HTMLElement): Stop => {
    const life = scope.child('pointers of a timeline')
    const { axis, index$, drag$, canEdit$ } = gantt
    const { scroller } = table
    const scrolled = body.closest<HTMLElement>('.tavrik-table-view__grid') ?? body
    const isFromRight = getComputedStyle(body).direction === 'rtl'
    // Rows that are dragged don't move the days.
    life.own(dragAndDropScroll({ direction: 'y' })(scrolled))

    /** On the canvas. Undefined beside the timeline. */
    function placeAt({ x, y }: { x: number; y: number }) {
      const { left, right, top, width, height } = body.getBoundingClientRect()
      const inBody = isFromRight ? right - x : x - left
      const edgeWidth = Math.min(edge.width, width * edge.mostOfRoom)
      return {
        x: inBody + peek(axis.scrollLeft$) + peek(axis.fixedWidth$),
        y: y - top + peek(scroller.scrollTop$) + table.heights.header,
        isInside: inBody >= 0 && inBody <= width && y >= top && y <= top + height,
        /** How far it is beyond an edge, or close to it. */
        beyond: clamp(inBody - (width - edgeWidth), 0, edge.farthest) - clamp(edgeWidth - inBody, 0, edge.farthest),
      }
    }
    function cellAt(point: { x: number; y: number }): { cell: HoveredCell; entry: ListEntry } | null {
      const { x, y, isInside } = placeAt(point)
      const index = isInside ? scroller.getRowIndex(y) : null
      const row = index === null ? undefined : peek(table.rows$).at(index)
      if (row?.type !== 'entryRow' || index === null) return null
      const { entry, key: uuid } = row
      const hasDate = peek(index$).getDays(entry) !== null
      return { entry, cell: { uuid, hasDate, day: Math.floor(axis.getDay(x)), x, top: scroller.getOffsetY(index) } }
    }

    // ---- Moving and stretching
    function moveBar(drag: Drag, entry: ListEntry, mode: DragMode): DragHandlers {
      const grabbed = axis.getDay(placeAt(drag.start).x)
      const moving = gantt.findMoving(entry, mode)
      const follow = () => {
        const { x } = placeAt(peek(drag.point$))
        const distance = x - axis.getX(grabbed)
        const isStill = Math.abs(distance) < jitter
        const days = isStill ? 0 : gantt.limitDays(entry, mode, round[mode](axis.getDay(x) - grabbed))
        const before = peek(drag$)
        if (before?.distance !== distance || before.days !== days)
          drag$.setValue({ entry, mode, moving, distance, days })
      }
      // While the canvas gets new columns on the way, the day below the pointer stays the same.
      let msAtEdge = 0
      drag.onFrame(frameMs => {
        const point = peek(drag.point$)
        const { beyond } = placeAt(point)
        // A bar that begins at the edge is not meant to leave it.
        const forwards = (point.x - drag.start.x) * (isFromRight ? -1 : 1)
        const elapsed = Math.min(frameMs, 100)
        msAtEdge = beyond * forwards > 0 ? msAtEdge + elapsed : 0
        if (!msAtEdge) return
        const speed = beyond * edge.speed * Math.min(msAtEdge / edge.fullAfterMs, 1)
        axis.scrollLeft$.setValue(peek(axis.scrollLeft$) + (speed * elapsed) / 1000)
        follow()
      })
      // In the frame in which the days move, the bar moves back below the pointer.
      drag.scope.own(axis.scrollLeft$.onChange(() => drag.isHeld() && follow()))
      document.body.classList.add(`tavrik-gantt-view--drag-and-drop-in-progress--${mode}`)
      drag.scope.own(() => {
        document.body.classList.remove(`tavrik-gantt-view--drag-and-drop-in-progress--${mode}`)
        drag$.setValue(null)
      })
      return {
        onMove: follow,
        async onDrop() {
          const dropped = peek(drag$)
          if (dropped?.days) await gantt.moveDates(dropped)
        },
      }
    }

    // ---- Dependencies
    function waitsFor(uuid: string, wanted: string): boolean {
      const seen = new Set([uuid])
      for (const each of seen) {
        if (each === wanted) return true
        for (const { target } of peek(index$).dependenciesOf(each)) seen.add(target)
      }
      return false
    }
    function pullDependency(drag: Drag, source: ListEntry): DragHandlers {
      let found: ReturnType<typeof cellAt> = null
      drag.scope.own(() => pulled$.setValue(null))
      return {
        onMove(point) {
          found = cellAt(point)
          hovered$.setValue(found?.cell ?? null)
          const target = found && found.entry.uuid !== source.uuid ? found.entry : null
          const { x } = placeAt(point)
          pulled$.setValue({ source, target, x, day: found?.cell.day ?? 0 })
        },
        async onDrop() {
          if (!found || found.entry.uuid === source.uuid) return
          if (waitsFor(found.entry.uuid, source.uuid)) {
            const message = text('GANTT.CYCLE')
            scope.service('ToastService').error(text('GANTT.NO_DEPENDENCY'), { message })
            return
          }
          await gantt.addDependency(source, found.entry, found.cell.day)
        },
      }
    }

    life.own(
      dragging(life, {
        draggable: pressed => pressed.closest<HTMLElement>('[data-gantt-pull]'),
        inProgressClass: 'tavrik-gantt-view--drag-and-drop-in-progress',
        start(drag) {
          const uuid = drag.element.closest<HTMLElement>('[data-gantt-entry]')?.dataset.ganttEntry
          const entry = uuid === undefined ? undefined : peek(index$).find(uuid)
          if (!entry || !peek(canEdit$) || drag.by === 'keys') return undefined
          const pull = drag.element.dataset.ganttPull as DragMode | 'dependency'
          return pull === 'dependency' ? pullDependency(drag, entry) : moveBar(drag, entry, pull)
        },
      })(body),
    )

    // ---- Keys
    /** Unless some of it is in sight. */
    function showBar(entry: ListEntry): void {
      const days = peek(index$).getDays(entry)
      const start = peek(axis.scrollLeft$)
      const isBefore = days && axis.getX(days.lastDay + 1) <= start + peek(axis.fixedWidth$)
      if (isBefore || (days && axis.getX(days.firstDay) >= start + peek(axis.viewportWidth$)))
        axis.showDate(days.firstDay)
    }
    let moved: Promise<unknown> = Promise.resolve()
    /** With Alt the dates of the entry that holds the keyboard go a day on or back; with Shift besides only its end. */
    const pressKey = (event: KeyboardEvent) => {
      const way = { ArrowLeft: -1, ArrowRight: 1 }[event.key]
      const uuid = peek(table.cells.range$)?.rowKey
      const isOther = event.ctrlKey || event.metaKey || !event.altKey
      if (!way || isOther || !uuid || !peek(canEdit$) || peek(table.cells.typing.isEditing$)) return
      event.preventDefault()
      const mode = event.shiftKey ? 'endDate' : 'both'
      const move = async () => {
        const entry = peek(index$).find(uuid)
        const days = entry ? gantt.limitDays(entry, mode, isFromRight ? -way : way) : 0
        if (!entry || !days) return
        const change = { entry, mode, days, distance: 0, moving: gantt.findMoving(entry, mode) } as const
        const element = peek(gantt.dateElement$)
        const context = peek(table.cellContext$)
        const after = gantt.entryAfter(entry, change)
        announce(getValueText({ entry: after, element, context }))
        showBar(after)
        await gantt.moveDates(change)
      }
      // Each press moves on from where the one before has led.
      moved = moved.then(move, move)
      carryOut(moved)
    }
    life.listen(scrolled, 'keydown', pressKey)

    // ---- Pressing
    const press = (event: MouseEvent) => {
      if (event.defaultPrevented || scope.service('TavrikGlobalEventService').didCursorMoveDuringLastClick()) return
      const uuid = (event.target as Element).closest<HTMLElement>('[data-gantt-entry]')?.dataset.ganttEntry
      const entry = uuid === undefined ? undefined : peek(index$).find(uuid)
      if (entry) {
        if (event.ctrlKey || event.metaKey || event.shiftKey || table.selection.isModeActive())
          table.selection.toggle(entry.uuid)
        else gantt.context.commands.openEntry?.(entry)
        return
      }
      if (!(event.target as Element).matches('.tavrik-table-view-body-row')) return
      const found = cellAt({ x: event.clientX, y: event.clientY })
      // The store says what has failed.
      if (found && !found.cell.hasDate && peek(canEdit$)) carryOut(gantt.setDay(found.entry, found.cell.day))
    }
    life.listen(scrolled, 'click', press)
    life.listen(body, 'contextmenu', (event: Event) => event.stopPropagation())
    life.listen(
      scrolled,
      'pointermove',
      ({ clientX, clientY, pointerType }: PointerEvent) => {
        if (pointerType === 'mouse' && peek(canEdit$) && !peek(pulled$))
          hovered$.setValue(cellAt({ x: clientX, y: clientY })?.cell ?? null)
      },
      { passive: true },
    )
    life.listen(scrolled, 'pointerleave', () => hovered$.setValue(null))
    return () => life.end()
  }
