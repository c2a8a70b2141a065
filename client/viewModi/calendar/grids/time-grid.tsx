/**
 * One day or one week with its hours, a pixel for each minute. Above them stands what has no time or lasts several
 * days.
 */
import type { DaySpan } from '#shared/dates/entry-dates'
import '../calendar.css'
import { groupBy, mapValues } from 'es-toolkit'
import {
  component,
  directive,
  type Observable,
  ObservableValue,
  observeSize,
  peek,
  tavrikIsOnMobilePhone,
  text,
} from '#client/core'
import { Button, classes, movesAmong } from '#client/ui'
import { minutesWithoutEnd } from '#shared/dates/change-date'
import { dayLength, startOfWeek } from '#shared/dates/zones'
import { timeFormats } from '#shared/formats/dates'
import { type CalendarEvent, isTimedInOneDay } from '../engine/calendar-event'
import { countRows, type InColumns, placeInColumns, placeInRows } from '../engine/layout'
import { renderDayHead } from './day-head'
import type { GridProps } from './grid-context'
import { minuteStep } from './plan-drag'
import { toBar } from './week-layout'

/**
 * The scrolled place belongs to whoever renders the grid: it is written at each scroll and read
 * when the element is attached, so a grid that is made anew opens at the same hours.
 */
interface TimeGridProps extends GridProps {
  mode$: Observable<'day' | 'week'>
  /** Where the hours were scrolled to last. */
  scrollTop$: ObservableValue<number>
}
/**
 * The end is that of the drawn box, which can be later than the event's own, as toBox() gives
 * short events a least height.
 */
interface Box {
  event: CalendarEvent
  /** Minutes of the day. */
  start: number
  end: number
}

/** In minutes, so in pixels, too. */
const [minBoxPx, minTwoLinesPx] = [22, 45]
const minutesPerDay = 1440
/** Above the hours, which need room, too. */
const maxRowsInSight = 8
/** On paper that lies there is room for hours like these, and for what begins earlier or ends later. */
const usualHours = { first: 8, end: 18 }
/** In milliseconds: so long after its last movement a grid has come to rest. */
const settles = 100

/**
 * The selected day and the mode give the days shown, and these give the range to load. The events
 * that come back through drags are split by isTimedInOneDay: those that pass become boxes in the
 * columns of their days, the others bars above. Selection and sideways scrolling lead each other,
 * with reached keeping them from going in circles.
 */
export const CalendarTimeGrid = component<TimeGridProps>('tavrikCalendarTimeGrid', (props, scope) => {
  const context = peek(props.context$)
  const { mode$, scrollTop$ } = props
  const { host, drags, items, now$, today$, startOfTheWeek$ } = context
  const { selectedDay$, data } = host
  const { userSettings$ } = scope.service('AuthenticationService')

  // In week mode each day of one week gives the same span, so selecting within the week asks for
  // no other range.
  const shown$ = scope.DistinctObservableValue((): DaySpan => {
    const selected = selectedDay$.getValue()
    if (mode$.getValue() === 'day') return { firstDay: selected, lastDay: selected }
    const firstDay = startOfWeek(selected, startOfTheWeek$.getValue())
    return { firstDay, lastDay: firstDay + 6 }
  })
  /** A phone tells beside one day which others of its week hold something. */
  const isWeekKnown = tavrikIsOnMobilePhone
  scope.own(
    shown$.stream(({ firstDay, lastDay }) => {
      // In day mode on a phone, day 703 of a week that begins on 700 loads 700 to 706, though one
      // column is shown. Code that reads the events must therefore not take them all for visible.
      const first = isWeekKnown ? startOfWeek(firstDay, peek(startOfTheWeek$)) : firstDay
      data.range$.setValue({ firstDay: first, lastDay: isWeekKnown ? first + 6 : lastDay })
    }),
  )

  // ---- Places
  const minuteAt = (moment: number, day: number) => (data.zone$.getValue().wallClock(moment) - day * dayLength) / 60_000
  // An event from 600 to 610 gets a box from 600 to 622, the least height. One that begins at 1430
  // is cut at 1440, so that no box sticks out below the day. An end that is not after the start
  // counts as none, and minutesWithoutEnd stands in for it.
  const toBox = (event: CalendarEvent): Box => {
    const start = minuteAt(event.startDate, event.startDay)
    const lasts = event.endDate > event.startDate ? minuteAt(event.endDate, event.startDay) - start : minutesWithoutEnd
    return { event, start, end: Math.min(start + Math.max(lasts, minBoxPx), minutesPerDay) }
  }
  // The columns are worked out from the drawn boxes, not from the events' own times. Events from
  // 600 to 610 and from 615 to 625 do not meet, but the first box reaches to 622, so they have to
  // stand side by side.
  const boxesByDay$ = scope.ComputedObservableValue(() => {
    const boxes = groupBy(drags.events$.getValue().filter(isTimedInOneDay), ({ startDay }) => startDay)
    return mapValues(boxes, events => placeInColumns(events.map(toBox)))
  })
  const bars$ = scope.ComputedObservableValue(() => {
    const { firstDay, lastDay } = shown$.getValue()
    // Both ends count: an event that ends on the first day shown or begins on the last one is
    // still in. toBar() relies on this, as it cuts events to the days shown and expects some
    // overlap.
    const isAbove = (event: CalendarEvent) =>
      !isTimedInOneDay(event) && event.startDay <= lastDay && event.endDay >= firstDay
    const bars = drags.events$.getValue().filter(isAbove)
    return placeInRows(
      bars.map(event => toBar(event, firstDay, lastDay)),
      'longest',
    )
  })

  // Whole hours around all boxes shown, never narrower than the usual ones. Boxes from 435 to 500
  // and from 1050 to 1125 give 7 to 19; without boxes it stays 8 to 18.
  const busyHours$ = scope.ComputedObservableValue(() => {
    const { firstDay, lastDay } = shown$.getValue()
    // The days are object keys here and so have come back as strings. Those outside the span are
    // left out, since a phone has loaded the whole week and a late evening on another day would
    // stretch this one.
    const boxes = Object.entries(boxesByDay$.getValue()).flatMap(([day, boxes]) =>
      Number(day) >= firstDay && Number(day) <= lastDay ? boxes : [],
    )
    const first = Math.min(usualHours.first, ...boxes.map(({ start }) => Math.floor(start / 60)))
    const end = Math.max(usualHours.end, ...boxes.map(({ end }) => Math.ceil(end / 60)))
    return { first, end }
  })

  // ---- Scrolling
  let scrolled: HTMLElement | null = null
  // Both heights are 0 until the elements are attached and measured.
  const height$ = ObservableValue(0)
  const headHeight$ = ObservableValue(0)
  /** In steps, so that a scroll renders little. */
  const visible$ = scope.DistinctObservableValue(() => {
    // An offset of 487 gives 480, and it stays 480 for every offset from 473 to 487.
    const top = Math.round(scrollTop$.getValue() / minuteStep) * minuteStep
    // The head takes its part of the height, so the hours in sight are that much fewer. Before
    // anything is measured both ends are equal, which renderMarks() takes as a sign to render
    // nothing.
    return { from: top, to: top + height$.getValue() - headHeight$.getValue() }
  })
  // The day that sideways scrolling has selected last, so that the listener on selectedDay$ does
  // not answer it with a scroll of its own.
  let reached: number | undefined
  /** Where not all days fit, the first one in sight is the selected one. */
  function selectFirstInSight(): void {
    const column = scrolled?.querySelector<HTMLElement>('[data-hours]')
    // If all columns fit there is no first one in sight, and the selection must stay as it is. The
    // one pixel allows for rounded widths.
    if (!scrolled || !column || scrolled.scrollWidth <= scrolled.clientWidth + 1) return
    const { firstDay, lastDay } = peek(shown$)
    // From right to left scrollLeft is negative, hence the absolute value. With columns of 300
    // pixels, -620 gives 2.07, so the third day. It is noted before the selection changes, because
    // the listener compares with it.
    reached = Math.min(firstDay + Math.round(Math.abs(scrolled.scrollLeft) / column.offsetWidth), lastDay)
    selectedDay$.setValue(reached)
  }
  // The way back from selectFirstInSight(): the day's distance from the first one times the column
  // width, negated where the text runs from right to left.
  function showSelectedDay(): void {
    const column = scrolled?.querySelector<HTMLElement>(`[data-hours][data-day="${peek(selectedDay$)}"]`)
    if (!scrolled || !column || scrolled.scrollWidth <= scrolled.clientWidth + 1) return
    const place = (peek(selectedDay$) - peek(shown$).firstDay) * column.offsetWidth
    scrolled.scrollLeft = getComputedStyle(scrolled).direction === 'rtl' ? -place : place
  }
  // Waits a turn, because a day of another week has no column in the page at the moment it is
  // selected.
  scope.own(selectedDay$.onChange(day => day !== reached && void scope.after(0, showSelectedDay)))
  const attach = directive(
    drags.join(scope, {
      canFingerDraw: true,
      // Sideways a step is a day, downwards a quarter of an hour: two days forwards and four steps
      // down are 2 days and 60 minutes.
      step: ({ forwards, y }) => ({ days: forwards, minutes: y * minuteStep }),
    }),
    observeSize({ height$ }),
    movesAmong(scope, '[data-event], .ui-button'),
    (element: HTMLElement) => {
      // Kept for the functions above, which run later from timers and listeners and find the
      // element here.
      scrolled = element
      element.scrollTop = peek(scrollTop$)
      scope.after(0, showSelectedDay)
      let left = element.scrollLeft
      let stopSettling = () => {}
      const stop = scope.listen(element, 'scroll', () => {
        // Stored before the sideways check, as a scroll that goes just up or down leaves that way.
        scrollTop$.setValue(element.scrollTop)
        if (element.scrollLeft === left) return
        left = element.scrollLeft
        // Each sideways movement starts the wait anew, so a day is selected once the grid has
        // rested for 100 milliseconds and not for every column that passes.
        stopSettling()
        stopSettling = scope.after(settles, selectFirstInSight)
      })
      // With the element forgotten, a timer that still fires finds null and does nothing.
      return () => {
        stop()
        scrolled = null
      }
    },
  )
  const measureHead = directive(observeSize({}, ({ outerHeight }) => headHeight$.setValue(outerHeight)))
  // Leaves two steps of room above: minute 600 is scrolled to 570.
  const scrollTo = (minute: number) => scrolled?.scrollTo({ top: minute - 2 * minuteStep, behavior: 'smooth' })

  // ---- Rendering
  const hourNames$ = scope.ComputedObservableValue(() => {
    const isIn24 = userSettings$.getValue().timeFormat === timeFormats.CLOCK_24
    // The remainder is 0 at noon, which || turns into 12: hour 12 is 12 PM, hour 13 is 1 PM.
    // Midnight is left blank further down, as its name would stand at the very top edge.
    const nameOf = (hour: number) =>
      isIn24 ? `${String(hour).padStart(2, '0')}:00` : `${hour % 12 || 12} ${hour < 12 ? 'AM' : 'PM'}`
    return Array.from({ length: 24 }, (_, hour) => (hour ? nameOf(hour) : ''))
  })
  const dates = scope.service('DateControlService')
  const timeAt = (moment: number) => dates.getDisplayString({ startDate: moment, hasTime: true, timeOnly: true })

  /** Of a shift that has begun above the hours in sight, the words stand where they can be read. */
  const heightAboveSight = ({ start, end }: Box) =>
    Math.max(0, Math.min(visible$.getValue().from, end - minTwoLinesPx) - start)
  // The offset --above moves the words down. For a shift from 360 to 840 with sight from 480 it is
  // 120. With sight from 820 it stops at 840 - 45 - 360 = 435, so two lines still fit into the
  // box. It is 0 while the beginning is in sight.
  const renderBox = (box: InColumns<Box>) => {
    const { event, start, end, columnIndex, columnSpan, columnCount } = box
    return items.render(event, {
      as: end - start < minTwoLinesPx ? 'small box' : 'box',
      class: 'tavrik-calendar-box',
      style: {
        '--start': start,
        '--minutes': end - start,
        '--column': columnIndex,
        '--span': columnSpan,
        '--columns': columnCount,
        '--above': heightAboveSight(box),
      },
    })
  }
  // Handles a new entry with minutes; one drawn over whole days has none and is marked in the row
  // above the hours instead.
  const renderDrawn = (day: number) => {
    const drawn = drags.drawn$.getValue()
    if (!drawn?.minutes || drawn.firstDay !== day) return null
    const { start, end } = drawn.minutes
    const zone = data.zone$.getValue()
    // Goes from wall clock to moment and back to words in the zone of the data, so the text names
    // the minutes that were drawn.
    const [from, to] = [start, end].map(minute => timeAt(zone.momentAt(day * dayLength + minute * 60_000)))
    return (
      <div class="tavrik-calendar-box tavrik-calendar-new" style={{ '--start': start, '--minutes': end - start }}>
        {from} - {to}
      </div>
    )
  }
  /** Leads to what lies above or below the hours in sight. */
  const renderMarks = (boxes: readonly Box[]) => {
    const { from, to } = visible$.getValue()
    // A box counts as hidden when no part of it is in sight. With sight from 600 and boxes from
    // 420 to 480 and from 540 to 570, the mark leads to the latest start, 540; below, it leads to
    // the earliest. The lengths are checked later, as the maximum of nothing is -Infinity.
    const above = boxes.filter(({ end }) => end <= from).map(({ start }) => start)
    const below = boxes.filter(({ start }) => start >= to).map(({ start }) => start)
    const mark = (minute: number, side: 'above' | 'below') => (
      <span class={`tavrik-calendar-mark tavrik-calendar-mark--${side}`}>
        <Button
          size="s"
          icon={side === 'above' ? 'chevron-up' : 'chevron-down'}
          label={text(side === 'above' ? 'CALENDAR.EARLIER' : 'CALENDAR.LATER')}
          onPress={() => scrollTo(minute)}
        />
      </span>
    )
    if (to <= from) return null
    return (
      <>
        {above.length > 0 && mark(Math.max(...above), 'above')}
        {below.length > 0 && mark(Math.min(...below), 'below')}
      </>
    )
  }

  return () => {
    const { firstDay, lastDay } = shown$.getValue()
    const days = Array.from({ length: lastDay - firstDay + 1 }, (_, index) => firstDay + index)
    const bars = bars$.getValue()
    // At least one row, so that the strip for whole days stays there to drop on or draw in when no
    // bar is shown. Bars count their days from the first one shown, hence the index and not the
    // day.
    const rowCount = Math.max(1, ...days.map((_, index) => countRows(bars, index)))
    const today = today$.getValue()
    // Measured in the zone of the data, like the boxes, so that the line for now fits between
    // them.
    const minuteNow = minuteAt(now$.getValue(), today)
    const isTodayShown = days.includes(today)
    const busy = busyHours$.getValue()
    return (
      <div
        class={classes('tavrik-calendar-hours ui-scroll', days.length === 1 && 'tavrik-calendar-hours--day')}
        style={{
          '--day-count': days.length,
          '--height': `${height$.getValue()}px`,
          '--head': `${headHeight$.getValue()}px`,
          '--lines-above': rowCount,
          '--first-busy-hour': busy.first,
          '--busy-hours': busy.end - busy.first,
        }}
        ref={attach}
      >
        <div class="tavrik-calendar-hours__head" ref={measureHead}>
          <div class="tavrik-calendar-hours__row">
            <span class="tavrik-calendar-hours__axis" />
            {days.map(day => renderDayHead(context, day))}
          </div>
          <div
            class={classes(
              'tavrik-calendar-hours__row tavrik-calendar-hours__all-day',
              rowCount > maxRowsInSight && 'is-high',
            )}
            style={{ '--lines': rowCount }}
          >
            <span class="tavrik-calendar-hours__axis">{text('CALENDAR.ALL_DAY')}</span>
            {days.map(day => {
              // The counterpart of renderDrawn(): without minutes, each day from first to last is
              // marked.
              const drawn = drags.drawn$.getValue()
              const isDrawn = drawn && !drawn.minutes && drawn.firstDay <= day && day <= drawn.lastDay
              return <div key={day} class={classes(isDrawn && 'is-target')} {...context.attributesOfDay(day)} />
            })}
            {bars.map(items.renderBar)}
          </div>
        </div>
        <div class="tavrik-calendar-hours__row">
          <ol class="tavrik-calendar-hours__axis" aria-hidden="true">
            {hourNames$.getValue().map((name, hour) => (
              <li
                key={name}
                class={classes(
                  isTodayShown && Math.abs(minuteNow - 60 * hour) < 12 && 'is-covered',
                  (hour < busy.first || hour >= busy.end) && 'is-quiet',
                )}
              >
                {name}
              </li>
            ))}
            {isTodayShown && (
              <li class="tavrik-calendar-hours__now" style={{ '--start': minuteNow }}>
                {timeAt(now$.getValue())}
              </li>
            )}
          </ol>
          {days.map(day => {
            // Grouping makes no key for a day without timed events.
            const boxes = boxesByDay$.getValue()[day] ?? []
            return (
              <div key={day} class="tavrik-calendar-hours__column" data-hours {...context.attributesOfDay(day)}>
                {renderMarks(boxes)}
                {boxes.map(renderBox)}
                {renderDrawn(day)}
                {day === today && <div class="ui-now" style={{ insetBlockStart: `${minuteNow}px` }} />}
              </div>
            )
          })}
        </div>
      </div>
    )
  }
})
