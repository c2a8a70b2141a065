/**
 * Everything that is dragged in a calendar: events to other days and times, their ends, new entries, and entries that
 * come from the panel or go back there. A double click adds an entry, too. A grid marks its days with `data-day`, in the
 * hours with `data-hours`, too, and its events with `data-event`; what can be pulled has a `data-pull`.
 * Always true: what is shown during a drag is what its drop stores, as one change. A drop outside changes nothing.
 */
import { valuesFor } from '#client/controls'
import { directive, ObservableValue, type Point, peek, type Scope, tavrikIsOnTouchScreen, text } from '#client/core'
import {
  type ArrowStep,
  type Drag,
  type DragHandlers,
  dragging,
  followWithCopy,
  isFocusFree,
  type RowTarget,
  scrollAtEdges,
} from '#client/ui'
import type { ListEntry } from '#contract/entries'
import type { ListElement } from '#contract/lists'
import { changeDate, type DateChange, minuteLength } from '#shared/dates/change-date'
import { dateValueOf } from '#shared/dates/entry-dates'
import { dayLength } from '#shared/dates/zones'
import type { CalendarHost } from '../calendar-host'
import {
  type CalendarEvent,
  type EntryEvent,
  eventOfEntry,
  keyOfEvent,
  type PlacedSource,
  spanOfValue,
} from '../engine/calendar-event'
import { type DrawnDates, type GridPlace, minuteStep, type Pull, planArrival, planDrag, planNew } from './plan-drag'

export interface CalendarGrid {
  /** Where an arrow key leads. */
  step: (step: ArrowStep) => { days?: number; minutes?: number }
  /** Days are far from each other: a copy follows the pointer. In the hours the event itself does. */
  hasCopy?: boolean
  /** A resting finger draws new entries there, too. */
  canFingerDraw?: boolean
}

interface Plan {
  /** Nothing once it has no date. */
  shown: EntryEvent | undefined
  values: object
}

export type CalendarDrags = ReturnType<typeof makeCalendarDrags>

/** What is the same for all entries of a source. */
export type ArrivalLook = Partial<Pick<PlacedSource, 'isOneOfMany'> & Pick<EntryEvent, 'color'>>

/** On the panel, while entries can be dropped there to take their date: the uuid of that field. */
export const panelAttribute = 'data-takes-dates'
const overAttribute = 'data-drag-over'
/** An end that is pulled to a line stands there, also when the hand stopped a little above it. */
const toNearest = minuteStep / 2
/** In milliseconds: so long after a saved drop its change may take to come back from the store. */
const wayBack = 500
/** In milliseconds. */
const readingTime = 6000
/** In milliseconds: a second click may follow. */
const doubleClickTime = 500

export function makeCalendarDrags(scope: Scope, { data, canEdit, canCreate, addEntry }: CalendarHost) {
  const store = scope.service('TavrikStore')
  const dates = scope.service('DateControlService')
  const { zone$, calendarEvents$ } = data
  /** The event as the drop would leave it. */
  const held$ = ObservableValue<EntryEvent | null>(null)
  /** Dropped, and on their way back from the store: whoever grabs one of them again moves it on from there. */
  const saved$ = ObservableValue<readonly EntryEvent[]>([])
  const drawn$ = ObservableValue<DrawnDates | null>(null)
  /** A finger has lifted it and let it go again: its ends can be pulled. */
  const liftedKey$ = ObservableValue<string | null>(null)
  let area: HTMLElement | null = null
  let grid: CalendarGrid | undefined

  const events$ = scope.ComputedObservableValue((): readonly CalendarEvent[] => {
    const events = calendarEvents$.getValue() ?? []
    const held = held$.getValue()
    const moved = new Map([...saved$.getValue(), ...(held ? [held] : [])].map(event => [event.key, event]))
    return moved.size ? [...events.filter(({ key }) => !moved.has(key)), ...moved.values()] : events
  })
  const canDrag = (event: CalendarEvent): event is EntryEvent =>
    !event.isExternal && !event.isVirtualOccurrence && canEdit(event.listEntry.listId)
  const findStored = (key: string | undefined) => (peek(calendarEvents$) ?? []).find(event => event.key === key)
  const findEvent = (key: string | undefined) => peek(saved$).findLast(event => event.key === key) ?? findStored(key)
  const elementOf = (key: string) => area?.querySelector<HTMLElement>(`[data-event="${CSS.escape(key)}"]`)

  const cellAt = ({ x, y }: Point) =>
    document
      .elementsFromPoint(x, y)
      .find((element): element is HTMLElement => element.hasAttribute('data-day') && area?.contains(element) === true)
  /** An hour is 60 pixels high. */
  const minuteIn = (cell: HTMLElement, { y }: Point) => y - cell.getBoundingClientRect().top

  function placeAt(point: Point, nudge = 0): GridPlace | undefined {
    const cell = cellAt(point)
    if (!cell) return undefined
    const day = Number(cell.dataset.day)
    if (cell.dataset.hours === undefined) return { day }
    const minute = Math.floor((minuteIn(cell, point) + nudge) / minuteStep) * minuteStep
    return { day, minute: Math.max(0, Math.min(1440, minute)) }
  }
  /** Counts from the middle of a step: else an event that is grabbed at the end of one slips with the hand's first tremble. */
  function findNudge(start: Point): number {
    const cell = cellAt(start)
    return cell?.dataset.hours === undefined ? 0 : toNearest - (minuteIn(cell, start) % minuteStep)
  }

  function placeOf({ startDate, startDay }: EntryEvent, element: Element): GridPlace {
    if (!element.closest('[data-hours]')) return { day: startDay }
    return { day: startDay, minute: (peek(zone$).wallClock(startDate) - startDay * dayLength) / minuteLength }
  }

  /** The same entry on other dates. Undefined where the change is not possible. */
  function plan(event: EntryEvent, change: DateChange): Plan | undefined {
    const { listEntry, dateElement } = event
    const zone = peek(zone$)
    const changed = changeDate(dateValueOf({ listEntry, listElement: dateElement }), change, zone.id)
    if (!changed) return undefined
    const values = valuesFor(dateElement, changed)
    const source = { listId: listEntry.listId, dateElementId: dateElement.id, color: event.color }
    const shown = eventOfEntry({ ...listEntry, ...values }, { source, dateElement, isOneOfMany: false }, zone)
    return { shown: shown && { ...shown, key: event.key }, values }
  }

  /** What was dropped stays in its new place until the store has told of it. */
  async function save({ listEntry, dateElement, key }: EntryEvent, { shown, values }: Plan): Promise<void> {
    if (!Object.keys(values).length) return
    const { listId, uuid } = listEntry
    // While it is held, nobody sees where a colleague moves it.
    const seen = valuesFor(dateElement, dateValueOf({ listEntry, listElement: dateElement }))
    const before = findStored(key)
    const saved = shown ? [shown] : []
    saved$.setValue([...peek(saved$), ...saved])
    try {
      await store.dispatch(store.entry({ listId, uuid }).update({ ...values, seen }))
      if (findStored(key) === before) await waitForChange(key, before)
    } finally {
      saved$.setValue(peek(saved$).filter(event => event !== shown))
    }
  }
  const waitForChange = (key: string, before: CalendarEvent | undefined) =>
    new Promise<void>(resolve => {
      const waiting = scope.child('change on its way')
      waiting.own(resolve)
      waiting.own(calendarEvents$.onChange(() => findStored(key) !== before && waiting.end()))
      waiting.after(wayBack, () => waiting.end())
    })

  function findPanel({ x, y }: Point, { dateElement }: EntryEvent): Element | undefined {
    return document.elementsFromPoint(x, y).find(element => element.getAttribute(panelAttribute) === dateElement.uuid)
  }

  function pullEvent(grid: CalendarGrid, drag: Drag, event: EntryEvent, pull: Pull): DragHandlers | undefined {
    // Keys begin at the event itself, which may lie partly out of sight.
    const from = drag.by === 'keys' ? placeOf(event, drag.element) : placeAt(drag.start)
    if (!from) return undefined
    const nudge = pull === 'move' ? findNudge(drag.start) : toNearest
    let to = from
    let planned: Plan | undefined
    let panel: Element | undefined
    let hasMoved = false
    const copy =
      grid.hasCopy && pull === 'move' && drag.by !== 'keys'
        ? followWithCopy(drag, { of: elementOf(event.key) ?? drag.element })
        : undefined
    const overPanel = (found: Element | undefined) => {
      if (found !== panel) panel?.removeAttribute(overAttribute)
      panel = found
      panel?.setAttribute(overAttribute, '')
    }
    function show(place: GridPlace | undefined): void {
      if (!place) {
        planned = undefined
        held$.setValue(event)
        return
      }
      const next = plan(event, planDrag(event, pull, from as GridPlace, place, peek(zone$)))
      if (!next) return
      to = place
      planned = next
      held$.setValue(next.shown ?? event)
    }
    held$.setValue(event)
    scrollAtEdges(drag, { within: () => area })
    drag.scope.own(() => {
      overPanel(undefined)
      held$.setValue(null)
    })
    return {
      onMove(point) {
        if (drag.by === 'keys') return
        hasMoved ||= Math.hypot(point.x - drag.start.x, point.y - drag.start.y) > 5
        const place = placeAt(point, nudge)
        overPanel(place || pull !== 'move' ? undefined : findPanel(point, event))
        show(place)
      },
      onStep(step) {
        const { days = 0, minutes = 0 } = grid.step(step)
        const minute = to.minute === undefined ? undefined : to.minute + minutes
        show({ day: to.day + days, minute })
        const shown = peek(held$)
        if (shown) drag.tell(dates.getDisplayString(shown))
        return undefined
      },
      onDrop() {
        if (drag.by === 'touch' && !hasMoved) liftedKey$.setValue(event.key)
        const dropped = panel ? plan(event, { type: 'unschedule' }) : planned
        return dropped && save(event, dropped)
      },
      onCancel: () => held$.setValue(event),
      settle: () => (panel ? undefined : copy?.glideTo(elementOf(event.key))),
    }
  }

  /** Who named it goes on there by keys: else they would be back at the event that had the focus before. */
  function focusNew(created: unknown): void {
    const { uuid } = (created ?? {}) as Partial<ListEntry>
    const waiting = scope.child('new entry on its way')
    waiting.after(wayBack, () => waiting.end())
    const focusOnceThere = (events: readonly CalendarEvent[] | null) => {
      const event = events?.find(each => !each.isExternal && each.listEntry.uuid === uuid)
      if (!event) return
      waiting.end()
      scope.after(0, () => isFocusFree() && elementOf(event.key)?.focus({ preventScroll: true }))
    }
    waiting.own(calendarEvents$.stream(focusOnceThere))
  }

  function drawEntry(drag: Drag): DragHandlers | undefined {
    const from = placeAt(drag.start)
    if (!from || drag.by === 'keys') return undefined
    let drawn = planNew(from, from)
    drawn$.setValue(drawn)
    scrollAtEdges(drag, { within: () => area })
    drag.scope.own(() => drawn$.setValue(null))
    return {
      onMove(point) {
        const to = placeAt(point, toNearest)
        if (to) drawn = planNew(from, to)
        drawn$.setValue(drawn)
      },
      onDrop: () => addDrawn(drawn),
    }
  }
  /** People may turn away from the dialog. */
  const addDrawn = (drawn: DrawnDates) => Promise.allSettled([addEntry(datesOf(drawn)).then(focusNew)])
  const isEmptyPlace = (target: EventTarget | null) =>
    (target as Element).closest<HTMLElement>('[data-pull], [data-event], button, a')?.dataset.pull === 'new'

  /** Once: a single press makes nothing, and whoever presses an empty day expects that it does. */
  let isTold = tavrikIsOnTouchScreen
  let keepHint = () => {}
  function tellHowToAdd({ target, detail }: MouseEvent): void {
    const isDrag = scope.service('TavrikGlobalEventService').didCursorMoveDuringLastClick()
    if (isTold || isDrag || detail > 1 || !isEmptyPlace(target)) return
    keepHint = scope.after(doubleClickTime, () => {
      isTold = true
      scope.service('ToastService').create({ title: text('CALENDAR.DRAW_HINT'), timeout: readingTime })
    })
  }
  /** The first of two clicks may open something, or close it, and so bring an empty day under the second. */
  let hasBegunOnDay = false
  const noteFirstClick = ({ target, detail }: MouseEvent) => {
    if (detail === 1) hasBegunOnDay = isEmptyPlace(target)
  }
  scope.listen(window, 'click', noteFirstClick, { capture: true })
  /** Adds what the shortest drag would. Fingers tap twice without meaning it. */
  async function addByDoubleClick({ target, clientX: x, clientY: y }: MouseEvent): Promise<void> {
    const isMeant = !tavrikIsOnTouchScreen && hasBegunOnDay && isEmptyPlace(target) && canCreate()
    const place = isMeant ? placeAt({ x, y }) : undefined
    if (!place) return
    keepHint()
    const drawn = planNew(place, place)
    drawn$.setValue(drawn)
    await addDrawn(drawn)
    drawn$.setValue(null)
  }
  function datesOf({ firstDay, lastDay, minutes }: DrawnDates) {
    const zone = peek(zone$)
    const at = (day: number, minute = 0) => zone.dateTime(zone.momentAt(day * dayLength + minute * minuteLength))
    if (minutes) return { date: at(firstDay, minutes.start), endDate: at(firstDay, minutes.end), hasTime: true }
    return { date: at(firstDay), ...(lastDay > firstDay && { endDate: at(lastDay) }), hasTime: false }
  }

  function start(grid: CalendarGrid, drag: Drag): DragHandlers | undefined {
    const pull = drag.element.dataset.pull as Pull | 'new'
    liftedKey$.setValue(null)
    if (pull === 'new') return canCreate() && (drag.by !== 'touch' || grid.canFingerDraw) ? drawEntry(drag) : undefined
    const event = findEvent(drag.element.closest<HTMLElement>('[data-event]')?.dataset.event)
    return event && canDrag(event) ? pullEvent(grid, drag, event, pull) : undefined
  }

  return {
    events$,
    held$: held$.readOnly(),
    drawn$: drawn$.readOnly(),
    liftedKey$: liftedKey$.readOnly(),
    canDrag,
    /** For the element that holds all days of a grid. One grid is there at a time. */
    join: (life: Scope, joining: CalendarGrid) =>
      directive((element: HTMLElement) => {
        area = element
        grid = joining
        const stop = dragging(life, {
          // On an event that can't be moved nobody wants to draw a new one.
          draggable(pressed) {
            const found = pressed.closest<HTMLElement>('[data-pull], [data-event]')
            return found?.dataset.pull ? found : null
          },
          start: drag => start(joining, drag),
        })(element)
        const lower = life.listen(element, 'pointerdown', ({ target }: PointerEvent) => {
          const key = peek(liftedKey$)
          if (key && !elementOf(key)?.contains(target as Node)) liftedKey$.setValue(null)
        })
        const hint = life.listen(element, 'click', tellHowToAdd)
        const add = life.listen(element, 'dblclick', addByDoubleClick)
        return () => {
          stop()
          lower()
          hint()
          add()
          if (area === element) area = null
        }
      }),

    /** For an entry that is dragged out of the panel: where it would be scheduled. */
    findTarget(
      listEntry: ListEntry,
      dateElement: ListElement,
      point: Point,
      { color = null, isOneOfMany = false }: ArrivalLook = {},
    ): RowTarget | undefined {
      const place = placeAt(point)
      const value = dateValueOf({ listEntry, listElement: dateElement })
      const key = keyOfEvent(listEntry, { dateElement, isOneOfMany })
      const event = { listEntry, dateElement, key, color } as EntryEvent
      const planned = place && plan(event, planArrival(spanOfValue(value, peek(zone$)), place))
      held$.setValue(planned?.shown ?? null)
      return planned && area ? { element: area, onDrop: () => save(event, planned) } : undefined
    },
    /** What arrives is seen at its time, and a copy would cover that. */
    showsArrival: () => peek(held$) !== null && !grid?.hasCopy,
    endArrival: () => held$.setValue(null),
  }
}
