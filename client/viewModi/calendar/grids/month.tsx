/**
 * Weeks below each other, three years back and three years on from the day that was chosen last; a day beyond begins
 * anew around itself. Only the weeks in sight are in the page, and only their months are loaded.
 */
import { formatDay } from '#client/controls'
import {
  component,
  directive,
  type Observable,
  ObservableValue,
  peek,
  type Stop,
  tavrikIsOnMobilePhone,
  text,
} from '#client/core'
import { Button, classes, makeVirtualScroller, movesAmong, rowsOf, VirtualScroller } from '#client/ui'
import { startOfWeek, writeDay } from '#shared/dates/zones'
import { startOfMonth, startOfNextMonth } from '../engine/days'
import { renderDayHead } from './day-head'
import type { GridContext, GridProps } from './grid-context'
import { layoutWeek } from './week-layout'

/**
 * The key is the written date of the first day. It names the same week in each set of rows, so
 * show() can ask whether a week is already there.
 */
interface Week {
  key: string
  firstDay: number
}
/**
 * The chosen week stands at index 156, with 156 weeks before it and 156 after it: 156 + 1 + 156 =
 * 313. Whoever changes one number has to change the other, or the chosen week is no longer in the
 * middle.
 */
const weeksBefore = 156
const weekCount = 313
/**
 * Goes both to the scroller as its row height and to each week as --least-height, so the two agree
 * before a row is measured.
 */
const minHeightPx = tavrikIsOnMobilePhone ? 100 : 150
/** In each day, until somebody asks for more. */
const firstShown = 20

export const CalendarMonth = component<GridProps>('tavrikCalendarMonth', ({ context$ }, scope) => {
  const context = peek(context$)
  const { host, drags, startOfTheWeek$ } = context
  const { selectedDay$, data } = host
  // Peeks at the start of the week and so follows no change by itself; the listener on
  // startOfTheWeek$ further down builds the rows anew.
  const weekOf = (day: number) => startOfWeek(day, peek(startOfTheWeek$))
  const weeksFrom = (start: number, count: number) =>
    rowsOf(
      Array.from({ length: count }, (_, index): Week => {
        const firstDay = start + 7 * index
        return { key: writeDay(firstDay), firstDay }
      }),
      'key',
    )
  const weeksAround = (day: number) => weeksFrom(weekOf(day) - 7 * weeksBefore, weekCount)
  // Whole weeks that touch the month. With 31 days that begin six days into a week, (6 + 31) / 7
  // is 5.3, so six rows; 28 days that begin with a week need four.
  const weeksOfMonth = (day: number) => {
    const start = weekOf(startOfMonth(day))
    return weeksFrom(start, Math.ceil((startOfNextMonth(day) - start) / 7))
  }
  const rows$ = ObservableValue(weeksAround(peek(selectedDay$)))
  const scroller = makeVirtualScroller<Week>(scope, { rows$, rowHeight: minHeightPx, preRenderRows: 4 })
  const { logic } = scroller

  // ---- The selected day leads the weeks, and scrolling leads the selected day.
  /** Where the grid has scrolled to by itself. */
  let target: string | undefined
  /** What scrolling has selected. */
  let reached: number | undefined
  /** While paper shows the weeks of the selected month alone. */
  let weeksOnScreen: { rows: ReturnType<typeof weeksAround>; top: number } | undefined
  const placeOf = (week: string) => peek(rows$).placeOf(week)

  // Brings the week of a day into sight. The rows are replaced first if they lack that week, since
  // the place to scroll to is looked up in the rows of that moment. The target is noted before
  // scrolling, so that followScrolling() can tell this movement's end from one made by hand.
  function show(day: number): void {
    const week = writeDay(weekOf(day))
    if (placeOf(week) < 0) rows$.setValue(weeksAround(day))
    target = week
    void scroller.scrollTo({ rowIndex: placeOf(week) })
  }
  // Selects the first day of the week in the middle of the viewport. Without a height there is no
  // middle, and while the printed month has replaced the rows its offsets say nothing about the
  // screen.
  function followScrolling(top: number, height: number): void {
    if (!height || weeksOnScreen) return
    // Less than two pixels from the target the grid stands where show() has put it. Selecting here
    // would replace the chosen day, say a Thursday, by the first day of the middle week. Further
    // away the target is dropped, and scrolling leads.
    if (target !== undefined && Math.abs(logic.getOffsetY(placeOf(target)) - top) < 2) return
    target = undefined
    // With rows of 150 pixels, an offset of 1500 and a height of 600, the middle is pixel 1800 and
    // thus row 12.
    const week = peek(rows$).at(logic.getRowIndex(top + height / 2) ?? 0)
    if (!week) return
    // Has to be set before the selection: the listener on selectedDay$ compares with it, and would
    // otherwise scroll the grid under the reader's hand.
    reached = week.firstDay
    selectedDay$.setValue(week.firstDay)
  }
  show(peek(selectedDay$))
  scope.own(selectedDay$.onChange(day => day !== reached && show(day)))
  scope.own(ObservableValue.onChange([logic.scrollTop$, logic.viewportHeight$], followScrolling))
  scope.own(
    startOfTheWeek$.onChange((start, before) => {
      // A new object with the same id moves no weekday, so the rows and the scrolled place stay.
      if (start.id === before?.id) return
      rows$.setValue(weeksAround(peek(selectedDay$)))
      show(peek(selectedDay$))
    }),
  )

  // Before the scroller hears of it, which prints all that it has: six years.
  let stopReturning: Stop = () => {}
  // A return that still waits from the last print is called off first. In that case the weeks of
  // the screen are still kept, and ??= leaves them alone; a plain assignment could store the month
  // for paper as if it were the screen's.
  scope.listen(window, 'beforeprint', () => {
    stopReturning()
    weeksOnScreen ??= { rows: peek(rows$), top: peek(logic.scrollTop$) }
    rows$.setValue(weeksOfMonth(peek(selectedDay$)))
  })
  // The rows come back at once, the offset one timer later, when the long list can be there to
  // scroll in. Until then weeksOnScreen stays set, which keeps followScrolling() from selecting a
  // week by an offset that belongs to the printed month.
  scope.listen(window, 'afterprint', () => {
    if (!weeksOnScreen) return
    const { rows, top } = weeksOnScreen
    rows$.setValue(rows)
    stopReturning = scope.after(0, () => {
      logic.scrollTop$.setValue(top)
      weeksOnScreen = undefined
    })
  })

  // Loads from the first day of the first rendered row to the seventh day of the last one: rows
  // that begin on days 700 and 728 ask for 700 to 734. Without a height nothing is in sight yet,
  // so nothing is asked for.
  scope.createEffect(() => {
    const first = logic.firstRenderedRowIndex$.getValue()
    const last = logic.lastRenderedRowIndex$.getValue()
    const rows = rows$.getValue()
    const from = rows.at(first)
    const to = rows.at(last)
    if (logic.viewportHeight$.getValue() && from && to)
      data.range$.setValue({ firstDay: from.firstDay, lastDay: to.firstDay + 6 })
  })

  // One row down is a week: a day forwards and two rows down make 1 + 7 * 2 = 15 days.
  const grid = drags.join(scope, { hasCopy: true, step: ({ forwards, y }) => ({ days: forwards + 7 * y }) })
  const attach = directive(
    tavrikIsOnMobilePhone ? () => undefined : (element: HTMLElement) => grid(element),
    movesAmong(scope, '[data-event], .ui-button'),
  )
  // Any week has the same seven names, so the one around day 0 serves; it depends on the start of
  // the week alone, not on what is selected.
  const weekdays$ = scope.ComputedObservableValue(() => {
    const first = startOfWeek(0, startOfTheWeek$.getValue())
    const weekday = tavrikIsOnMobilePhone ? 'short' : 'long'
    return Array.from({ length: 7 }, (_, index) => formatDay(first + index, { weekday }))
  })

  return () => (
    <div class="tavrik-calendar-month" ref={attach}>
      <div class="tavrik-calendar-month__weeks">
        <div class="tavrik-calendar-month__weekdays" aria-hidden="true">
          {weekdays$.getValue().map(name => (
            <span key={name}>{name}</span>
          ))}
        </div>
        <VirtualScroller scroller={scroller} role="list" label={text('VIEW_MODI.CALENDAR')}>
          {(row$, placed) => (
            <div ref={placed} {...row} class="ui-virtual-rows__row ui-virtual-rows__row--measured">
              <MonthWeek context={context} week$={row$} />
            </div>
          )}
        </VirtualScroller>
      </div>
    </div>
  )
})
/** A list element would place its items itself. */
const row = { role: 'listitem' } as const

interface MonthWeekProps {
  context: GridContext
  week$: Observable<Week>
}

/**
 * One row of the grid. Its week is observed, so the layout is worked out again when the row gets
 * another week as well as when the events change.
 */
const MonthWeek = component<MonthWeekProps>('tavrikCalendarMonthWeek', ({ context$, week$ }, scope) => {
  const context = peek(context$)
  const { host, drags, items } = context
  const layout$ = scope.ComputedObservableValue(() => layoutWeek(drags.events$.getValue(), week$.getValue().firstDay))
  // Holds the day itself and not its place in the row, so a row that gets another week does not
  // open a day there. Opening a second day of the week folds the first.
  const openDay$ = ObservableValue<number | null>(null)

  return () => {
    const { bars, days } = layout$.getValue()
    // The month of the selected day decides which days are outside, so a row can change its look
    // while its events stay the same.
    const selected = host.selectedDay$.getValue()
    const firstOfMonth = startOfMonth(selected)
    const firstOfNext = startOfNextMonth(selected)
    return (
      <div class="tavrik-calendar-week" style={{ '--least-height': `${minHeightPx}px` }}>
        {days.map(({ day, rows, events }) => {
          // Of 25 events 20 are shown, and the button offers the other 5.
          const shown = openDay$.getValue() === day ? events : events.slice(0, firstShown)
          return (
            <section
              key={day}
              class={classes(
                'tavrik-calendar-day',
                context.isWeekend(day) && 'is-weekend',
                (day < firstOfMonth || day >= firstOfNext) && 'is-outside',
                context.isTarget(day) && 'is-target',
              )}
              aria-label={formatDay(day, { weekday: 'long', day: 'numeric', month: 'long', year: 'numeric' })}
              style={{ '--lines': rows }}
              {...context.attributesOfDay(day)}
            >
              {renderDayHead(context, day, { isInMonth: true, isFolded: shown.length < events.length })}
              {shown.map(event => items.render(event, { as: 'line' }))}
              {shown.length < events.length && (
                <Button kind="quiet" size="s" onPress={() => openDay$.setValue(day)}>
                  {text('CALENDAR.SHOW_MORE', { count: events.length - shown.length })}
                </Button>
              )}
            </section>
          )
        })}
        {bars.map(items.renderBar)}
      </div>
    )
  }
})
