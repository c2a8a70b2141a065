/** What all grids of a calendar share. */
import { followDays } from '#client/controls'
import { type Observable, ObservableValue, peek, type Scope } from '#client/core'
import { isoWeekdayOf, writeDay } from '#shared/dates/zones'
import { getStartOfTheWeek, type StartOfTheWeek } from '#shared/formats/dates'
import type { CalendarHost } from '../calendar-host'
import { getAggregationString } from '../engine/days'
import { type CalendarDrags, makeCalendarDrags } from './calendar-drags'
import { type EventItems, makeEventItems } from './event-items'

export interface GridContext {
  host: CalendarHost
  drags: CalendarDrags
  items: EventItems
  now$: Observable<number>
  today$: Observable<number>
  /** Changes with each wish to see today, also where that is the selected day already. */
  wishesForToday$: ObservableValue<number>
  startOfTheWeek$: Observable<StartOfTheWeek>
  /** On the element of a day: where entries land, and where new ones are drawn. */
  attributesOfDay(day: number): object
  isTarget(day: number): boolean
  isWeekend(day: number): boolean
  /** Empty for a day without entries. */
  countOf(day: number): string
}
export interface GridProps {
  context: GridContext
}

/** Whoever has today in sight looks at the next day after midnight, and at the day there after a flight. */
export function stayOnToday(scope: Scope, today$: Observable<number>, shown$: ObservableValue<number>): void {
  let last = peek(today$)
  scope.own(
    today$.onChange(today => {
      if (peek(shown$) === last) shown$.setValue(today)
      last = today
    }),
  )
}

export function makeGridContext(scope: Scope, host: CalendarHost): GridContext {
  const { data, isFiltered$ } = host
  const drags = makeCalendarDrags(scope, host)
  const { userSettings$ } = scope.service('AuthenticationService')
  const { now$, today$ } = followDays(scope)
  stayOnToday(scope, today$, host.selectedDay$)
  return {
    host,
    drags,
    now$,
    items: makeEventItems(scope, host, drags),
    today$,
    wishesForToday$: ObservableValue(0),
    startOfTheWeek$: scope.ComputedObservableValue(() => getStartOfTheWeek(userSettings$.getValue().startOfTheWeek)),
    attributesOfDay: day => ({
      'data-day': day,
      'data-tavrik-calendar-view-date': writeDay(day),
      'data-pull': host.canCreate() ? 'new' : undefined,
    }),
    isTarget(day) {
      const held = drags.held$.getValue()
      const drawn = drags.drawn$.getValue()
      const [first, last] = drawn ? [drawn.firstDay, drawn.lastDay] : [held?.startDay, held?.endDay]
      return first !== undefined && last !== undefined && first <= day && day <= last
    },
    isWeekend: day => isoWeekdayOf(day) > 5,
    countOf(day) {
      const counts = data.aggregations$.getValue()
      return counts[writeDay(day)] ? getAggregationString(day, counts, isFiltered$.getValue()) : ''
    },
  }
}
