/** One week without hours: what lasts several days as bars, everything else as cards in its day. */
import { formatDay } from '#client/controls'
import { component, directive, ObservableValue, peek, text } from '#client/core'
import { EntryCard } from '#client/lists/card'
import { Button, classes, moveByArrows } from '#client/ui'
import type { List } from '#contract/lists'
import { startOfWeek } from '#shared/dates/zones'
import type { EntryEvent } from '../engine/calendar-event'
import { renderDayHead } from './day-head'
import type { GridContext, GridProps } from './grid-context'
import { layoutWeek } from './week-layout'

/** In each day, until somebody asks for more. */
const firstShown = 20

/**
 * The selected day gives the week, and the week gives the range to load and the layout. A change
 * of the selection within the week therefore just scrolls, while a new week loads and lays out
 * anew.
 */
export const CalendarWeekPlanner = component<GridProps>('tavrikCalendarWeekPlanner', ({ context$ }, scope) => {
  const context = peek(context$)
  const { host, drags, items, wishesForToday$, startOfTheWeek$ } = context
  const { selectedDay$, data } = host
  // All seven days of a week give the same number, so choosing another of them neither loads again
  // nor folds the days.
  const firstDay$ = scope.DistinctObservableValue(() =>
    startOfWeek(selectedDay$.getValue(), startOfTheWeek$.getValue()),
  )
  // One switch for the whole week: the button in any day opens all seven.
  const showsAll$ = ObservableValue(false)
  scope.own(
    firstDay$.stream(firstDay => {
      // A week that comes into sight starts folded, however the last one was left; otherwise a
      // full week would render all its cards at once.
      showsAll$.setValue(false)
      data.range$.setValue({ firstDay, lastDay: firstDay + 6 })
    }),
  )
  const week$ = scope.ComputedObservableValue(() => layoutWeek(drags.events$.getValue(), firstDay$.getValue()))

  let scrolled: HTMLElement | null = null
  // Finds the day by its attribute among what is rendered. Without an attached element, or without
  // that day in it, nothing happens.
  function showSelectedDay(): void {
    const day = scrolled?.querySelector<HTMLElement>(`[data-day="${peek(selectedDay$)}"]`)
    if (scrolled && day) scrolled.scrollTo({ left: day.offsetLeft, behavior: 'smooth' })
  }
  // A wish for today is listened to as well, because today may be selected already while the
  // planner is scrolled elsewhere, and then selectedDay$ would not change. The scroll waits a
  // turn, since the days of another week are not in the page yet.
  scope.own(ObservableValue.onChange([selectedDay$, wishesForToday$], () => void scope.after(0, showSelectedDay)))
  // Days stand beside each other here, so the vertical part of a drag counts for nothing and no
  // minutes come out of it.
  const attach = directive(
    drags.join(scope, { hasCopy: true, step: ({ forwards }) => ({ days: forwards }) }),
    (element: HTMLElement) =>
      scope.listen<KeyboardEvent>(element, 'keydown', event => moveByArrows(element, '.tavrik-badge, a', event)),
    (element: HTMLElement) => {
      // Scrolled to the selected day when attached, and forgotten when detached, so that a late
      // timer finds null.
      scrolled = element
      scope.after(0, showSelectedDay)
      return () => (scrolled = null)
    },
  )

  return () => {
    const { bars, days } = week$.getValue()
    return (
      <div class="tavrik-calendar-planner ui-scroll" ref={attach}>
        <div class="tavrik-calendar-week">
          {days.map(({ day, rows, events }) => {
            // The switch is shared but the rest is counted by day: with 23 events in one day and 4
            // in another, the first offers 3 more and the second has no button.
            const shown = showsAll$.getValue() ? events : events.slice(0, firstShown)
            return (
              <section
                key={day}
                class={classes(
                  'tavrik-calendar-day',
                  context.isWeekend(day) && 'is-weekend',
                  context.isTarget(day) && 'is-target',
                )}
                aria-label={formatDay(day, { weekday: 'long', day: 'numeric', month: 'long' })}
                style={{ '--lines': rows }}
                {...context.attributesOfDay(day)}
              >
                {renderDayHead(context, day, { isFolded: shown.length < events.length })}
                <div class="tavrik-calendar-planner__cards">
                  {shown.map(event =>
                    event.isExternal ? (
                      items.render(event, { as: 'bar' })
                    ) : (
                      <PlannerCard key={event.key} context={context} event={event} />
                    ),
                  )}
                  {shown.length < events.length && (
                    <Button kind="quiet" size="s" onPress={() => showsAll$.setValue(true)}>
                      {text('CALENDAR.SHOW_MORE', { count: events.length - shown.length })}
                    </Button>
                  )}
                </div>
              </section>
            )
          })}
          {bars.map(items.renderBar)}
        </div>
      </div>
    )
  }
})

/**
 * Takes events of entries alone. The planner has drawn external ones as bars before, so the card
 * can read listEntry and dateElement without asking.
 */
interface PlannerCardProps {
  context: GridContext
  event: EntryEvent
}

/**
 * The event is observed and not peeked at: a card keeps its key while its event is replaced, and
 * entry and list have to follow the new one.
 */
const PlannerCard = component<PlannerCardProps>('tavrikCalendarPlannerCard', ({ context$, event$ }, scope) => {
  const { host, drags, items } = peek(context$)
  const entry$ = scope.ComputedObservableValue(() => event$.getValue().listEntry)
  // Read from the lists by id each time, so a changed list reaches the card without a new event.
  const list$ = scope.ComputedObservableValue(
    () => host.listsById$.getValue()[event$.getValue().listEntry.listId] as List,
  )
  return () => {
    const event = event$.getValue()
    // Stands in the card in place of the date element that this event comes from, which the filter
    // below takes out by its uuid. Other date elements of the entry stay. Without a time nothing
    // is put there.
    const time = items.timeOf(event, true)
    return (
      <div
        class={classes('tavrik-calendar-planner__card', drags.held$.getValue()?.key === event.key && 'is-held')}
        data-event={event.key}
        data-pull={drags.canDrag(event) ? 'move' : undefined}
        data-color={event.color ?? undefined}
      >
        <EntryCard
          list$={list$}
          entry$={entry$}
          {...host.look$.getValue()}
          splitElementsFilter={({ listElement }) => listElement.uuid !== event.dateElement.uuid}
          customSplitElements={() => (time ? [{ text: time }] : null)}
        />
      </div>
    )
  }
})
