/** The month on a phone: dots say on which days there is something, and the chosen day's entries stand below. */
import { formatDay } from '#client/controls'
import { component, directive, ObservableValue, peek, text } from '#client/core'
import { classes, Dot, movesAmong, ScrollPane } from '#client/ui'
import { startOfWeek, writeDay } from '#shared/dates/zones'
import { startOfMonth, startOfNextMonth } from '../engine/days'
import type { GridProps } from './grid-context'

const maxDots = 3

export const MonthOfDots = component<GridProps>('tavrikCalendarMonthOfDots', ({ context$ }, scope) => {
  const { host, drags, items, today$, startOfTheWeek$ } = peek(context$)
  const { selectedDay$, data } = host
  const days$ = scope.DistinctObservableValue(() => {
    const start = startOfWeek(startOfMonth(selectedDay$.getValue()), startOfTheWeek$.getValue())
    const weeks = Math.ceil((startOfNextMonth(selectedDay$.getValue()) - start) / 7)
    return Array.from({ length: 7 * weeks }, (_, index) => start + index)
  })
  scope.own(
    ObservableValue.stream([days$], days =>
      data.range$.setValue({ firstDay: days[0] as number, lastDay: days.at(-1) as number }),
    ),
  )
  const eventsOf = (day: number) =>
    drags.events$
      .getValue()
      .filter(({ startDay, endDay }) => startDay <= day && endDay >= day)
      .sort((one, other) => Number(one.hasTime) - Number(other.hasTime) || one.startDate - other.startDate)
  const among = directive(movesAmong(scope, 'button'))

  return () => {
    const selected = selectedDay$.getValue()
    const days = days$.getValue()
    const firstOfMonth = startOfMonth(selected)
    const firstOfNext = startOfNextMonth(selected)
    const events = eventsOf(selected)
    return (
      <div class="tavrik-calendar-dots">
        <div class="tavrik-calendar-dots__days" ref={among}>
          {days.slice(0, 7).map(day => (
            <span key={`name ${day}`} class="tavrik-calendar-dots__weekday" aria-hidden="true">
              {formatDay(day, { weekday: 'narrow' })}
            </span>
          ))}
          {days.map(day => (
            <button
              key={day}
              type="button"
              class={classes('tavrik-calendar-dots__day', (day < firstOfMonth || day >= firstOfNext) && 'is-outside')}
              aria-pressed={day === selected}
              aria-current={day === today$.getValue() ? 'date' : undefined}
              aria-label={formatDay(day, { weekday: 'long', day: 'numeric', month: 'long' })}
              onClick={() => selectedDay$.setValue(day)}
            >
              <time dateTime={writeDay(day)}>{formatDay(day, { day: 'numeric' })}</time>
              <span class="tavrik-calendar-dots__dots">
                {eventsOf(day)
                  .slice(0, maxDots)
                  .map(event => (
                    <Dot key={event.key} color={items.colorOf(event)} />
                  ))}
              </span>
            </button>
          ))}
        </div>
        <ScrollPane axis="y" class="tavrik-calendar-dots__list ui-scroll" isPrimary>
          <h2>{formatDay(selected, { weekday: 'long', day: 'numeric', month: 'long' })}</h2>
          {events.map(event => items.render(event, { as: 'line' }))}
          {events.length === 0 && <p class="ui-muted">{text('CALENDAR.PANEL.EMPTY.all')}</p>}
        </ScrollPane>
      </div>
    )
  }
})
