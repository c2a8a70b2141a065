/**
 * `makeTimeAxis`: where the days of a timeline lie, and how far it is scrolled. Knows no list and no page element; what
 * is scrolled along it joins with `scrollAlong`.
 *
 * Positions are pixels from the start of the canvas, which is long but not endless. Whoever scrolls to one of its ends
 * gets further columns there: days and scroll position move together, so nothing on the screen does. The columns at its
 * start are covered by `fixedWidth$` pixels of whatever stands still.
 */
import { clamp } from 'es-toolkit'
import { followDays } from '#client/controls'
import { batch, ObservableValue, peek, type Scope, tween } from '#client/core'
import type { DaySpan } from '#shared/dates/entry-dates'
import { getStartOfTheWeek } from '#shared/formats/dates'
import { columnOfDay, daysOfColumn, daysPerUnit, firstDayOfColumn, isDayInCalendar, type TimeUnit } from './time-units'

export interface TimeColumn extends DaySpan {
  /** Counted from 1970, in its unit. */
  index: number
  x: number
  width: number
}

export interface TimeAxisOptions {
  unit: TimeUnit
}

export type TimeAxis = ReturnType<typeof makeTimeAxis>

/** In pixels: as wide as their dates need. */
const columnWidths: Readonly<Record<TimeUnit, number>> = { day: 58, week: 140, month: 124, quarter: 140, year: 180 }
/** The canvas in pixels, or in screens where those are wide: each new part of it interrupts a swipe on some devices. */
const canvas = { least: 16_000, screens: 8 }
/** In pixels. What is further away is shown at once, without a ride. */
const maxRideMs = 2000
/** Of `daysAround$`. */
const daysPerStep = 100
const rideMs = 250

export function makeTimeAxis(scope: Scope, { unit }: TimeAxisOptions) {
  const { currentUser$ } = scope.service('AuthenticationService')
  const isoWeekday$ = scope.ComputedObservableValue(
    () => getStartOfTheWeek(currentUser$.getValue()?.settings?.startOfTheWeek).isoWeekday,
  )
  const timezone$ = scope.ComputedObservableValue(() => currentUser$.getValue()?.timezone)
  const { today$ } = followDays(scope)

  const unit$ = ObservableValue<TimeUnit>(unit)
  const columnWidth$ = scope.ComputedObservableValue(() => columnWidths[unit$.getValue()])
  const viewportWidth$ = ObservableValue(0)
  const fixedWidth$ = ObservableValue(0)
  const columnCount$ = scope.ComputedObservableValue([columnWidth$, viewportWidth$], (columnWidth, viewportWidth) =>
    Math.ceil(Math.max(canvas.least, viewportWidth * canvas.screens) / columnWidth),
  )
  const canvasWidth$ = scope.ComputedObservableValue([columnCount$, columnWidth$], (count, width) => count * width)
  const maxScrollLeft$ = scope.ComputedObservableValue([canvasWidth$, viewportWidth$], (canvasWidth, viewportWidth) =>
    Math.max(canvasWidth - viewportWidth, 0),
  )
  const scrollLeft$ = ObservableValue.normalized(0, left => clamp(left, 0, peek(maxScrollLeft$)))

  const columnNow = (day: number) => columnOfDay(day, peek(unit$), peek(isoWeekday$))
  const daysNow = (column: number) => daysOfColumn(column, peek(unit$), peek(isoWeekday$))
  const firstColumn$ = ObservableValue(columnNow(peek(today$)))
  const startOfTimeline$ = scope.ComputedObservableValue([firstColumn$, unit$, isoWeekday$], firstDayOfColumn)

  // Settings may come after the screen: when weeks begin on another day, the column of today has another number.
  let isoWeekday = peek(isoWeekday$)
  scope.own(
    isoWeekday$.onChange(next => {
      const before = columnOfDay(peek(today$), peek(unit$), isoWeekday)
      isoWeekday = next
      firstColumn$.setValue(peek(firstColumn$) + columnNow(peek(today$)) - before)
    }),
  )

  // ---- Days and pixels
  /**
   * Where a day begins, or a part of it. Inside of a month its days share the column, so no bar strays from its month.
   */
  function getX(day: number): number {
    const unit = unit$.getValue()
    const isoWeekday = isoWeekday$.getValue()
    const column = columnOfDay(Math.floor(day), unit, isoWeekday)
    const { firstDay, lastDay } = daysOfColumn(column, unit, isoWeekday)
    const share = (day - firstDay) / (lastDay + 1 - firstDay)
    return (column - firstColumn$.getValue() + share) * columnWidth$.getValue()
  }
  /** With a fraction for the part of the day that has passed there. */
  function getDay(x: number): number {
    const place = x / columnWidth$.getValue()
    const column = firstColumn$.getValue() + Math.floor(place)
    const { firstDay, lastDay } = daysOfColumn(column, unit$.getValue(), isoWeekday$.getValue())
    return firstDay + (place - Math.floor(place)) * (lastDay + 1 - firstDay)
  }

  // ---- Moving the canvas
  /** Both at once: nobody sees the new days at the old place. */
  function place(firstColumn: number, scrollLeft: number): void {
    const { firstDay } = daysNow(firstColumn)
    const { lastDay } = daysNow(firstColumn + peek(columnCount$))
    if (!isDayInCalendar(firstDay) || !isDayInCalendar(lastDay)) return
    batch(() => {
      firstColumn$.setValue(firstColumn)
      scrollLeft$.setValue(scrollLeft)
    })
  }
  /** Columns that are out of sight, for each side. */
  const spareColumns = () =>
    Math.round((peek(columnCount$) - Math.floor(peek(viewportWidth$) / peek(columnWidth$))) / 2)
  scope.own(
    scrollLeft$.onChange(left => {
      if (!peek(viewportWidth$)) return
      // Browsers round the position, so an end can be missed by less than a pixel.
      const way = left < 1 ? -1 : left > peek(maxScrollLeft$) - 1 ? 1 : 0
      if (way) place(peek(firstColumn$) + way * spareColumns(), left - way * spareColumns() * peek(columnWidth$))
    }),
  )

  /** Brings a day to the start of what is in sight. */
  function showDate(day: number, { allowAnimation = true }: { allowAnimation?: boolean } = {}): void {
    if (!isDayInCalendar(day)) return
    const column = columnNow(day)
    const ahead = column - peek(firstColumn$)
    const from = peek(scrollLeft$)
    const to = Math.max(ahead * peek(columnWidth$) - peek(fixedWidth$), 0)
    const isNear = ahead > 0 && to > 0 && to < peek(maxScrollLeft$) && Math.abs(to - from) <= maxRideMs
    if (allowAnimation && isNear) {
      void tween({ from, to, duration: rideMs, onTick: left => scope.isEnded || scrollLeft$.setValue(left) })
      return
    }
    const before = spareColumns()
    place(column - before, Math.max(before * peek(columnWidth$) - peek(fixedWidth$), 0))
  }

  /** Where today begins, from the start of what is in sight; nothing while it lies outside. */
  function findToday(): number | undefined {
    const place = getX(peek(today$)) - peek(scrollLeft$) - peek(fixedWidth$)
    return place >= 0 && place < peek(viewportWidth$) - peek(fixedWidth$) ? place : undefined
  }
  function bringTo(x: number, day: number): void {
    const column = columnNow(Math.floor(day))
    const { firstDay, lastDay } = daysNow(column)
    const before = spareColumns()
    const share = (day - firstDay) / (lastDay + 1 - firstDay)
    place(column - before, (before + share) * peek(columnWidth$) - peek(fixedWidth$) - x)
  }

  /** What lies in the middle stays there, unless whoever looks closer would lose today by it. Then today stays. */
  function setUnit(unit: TimeUnit): void {
    if (unit === peek(unit$)) return
    const middle = (peek(viewportWidth$) - peek(fixedWidth$)) / 2
    const day = getDay(peek(scrollLeft$) + peek(fixedWidth$) + middle)
    const placeOfToday = findToday()
    batch(() => {
      unit$.setValue(unit)
      bringTo(middle, day)
      if (placeOfToday !== undefined && findToday() === undefined) bringTo(placeOfToday, peek(today$))
    })
  }

  // ---- What is in sight
  const inSight$ = scope.DistinctObservableValue(
    [scrollLeft$, viewportWidth$, fixedWidth$, columnWidth$],
    (left, viewportWidth, fixedWidth, columnWidth) => ({
      first: Math.floor((left + fixedWidth) / columnWidth),
      last: Math.max(Math.ceil((left + viewportWidth) / columnWidth) - 1, 0),
    }),
  )
  /** The columns of which at least a part is in sight. */
  const columns$ = scope.ComputedObservableValue(
    [inSight$, firstColumn$, columnWidth$, unit$, isoWeekday$],
    ({ first, last }, firstColumn, width, unit, isoWeekday) =>
      Array.from({ length: Math.max(last - first + 1, 0) }, (_, place): TimeColumn => {
        const index = firstColumn + first + place
        return { index, x: (first + place) * width, width, ...daysOfColumn(index, unit, isoWeekday) }
      }),
  )

  /** For whoever loads by days: while somebody scrolls on, they change only now and then. */
  const daysAround$ = scope.DistinctObservableValue([columns$], (columns): DaySpan => {
    const [first, last] = [columns[0]?.firstDay ?? 0, columns.at(-1)?.lastDay ?? 0]
    return {
      firstDay: Math.floor(first / daysPerStep) * daysPerStep,
      lastDay: Math.ceil((last + 1) / daysPerStep) * daysPerStep - 1,
    }
  })

  return {
    unit$: unit$.readOnly(),
    setUnit,
    columnWidth$,
    /** Of a usual month, quarter or year; exact for days and weeks. */
    widthPerDay$: scope.ComputedObservableValue(() => columnWidth$.getValue() / daysPerUnit[unit$.getValue()]),
    columnCount$,
    canvasWidth$,
    /** The day with which the canvas begins. */
    startOfTimeline$,
    today$,
    timezone$,
    isoWeekday$,
    /** Written by whoever measures what scrolls along. */
    viewportWidth$,
    fixedWidth$,
    scrollLeft$,
    maxScrollLeft$,
    columns$,
    daysAround$,
    getX,
    getDay,
    showDate,
    showToday: (options?: { allowAnimation?: boolean }) => showDate(peek(today$), options),
  }
}

interface ScrolledPart {
  scrollLeft$: ObservableValue<number>
}
/** Whoever is scrolled sideways takes the whole timeline along. */
export function scrollAlong(scope: Scope, { scrollLeft$ }: TimeAxis, part: ScrolledPart): void {
  scope.own(scrollLeft$.stream(left => part.scrollLeft$.setValue(left)))
  scope.own(part.scrollLeft$.onChange(left => scrollLeft$.setValue(left)))
}
